import { CodedError } from '../../../../../lib/coded-error';

/** Something is wrong with a draft, with what the outbox remembers of it, or with the bytes of its attachments. */
export class DraftIntegrityError extends CodedError {
  constructor(code = 'draft_integrity', options?: ErrorOptions) {
    super(code, options);
    this.name = 'DraftIntegrityError';
  }
}
