// What a prompt calls a file says where its bytes lie.
//
//   inline:…         on the phone; they go in the prompt itself
//   data:…           in the prompt
//   staging:…        on the computer, where only a direct road leads
//   relay:staging:…  on the computer, where it came through a relay or the paid pool
//   s5:…             in the cloud, where a prompt goes that holds nothing but small pictures
import { isText } from '../../../../../lib/json';
import type { PromptAttachment } from './prompt-attachment';

type Place = 'phone' | 'prompt' | 'computer' | 'relay' | 'cloud';

const COMPUTER = /^staging:[\da-f]{24}$/;

const forms: readonly (readonly [Place, RegExp])[] = [
  ['phone', /^inline:/],
  ['computer', COMPUTER],
  ['relay', /^relay:staging:[\da-f]{24}$/],
  ['cloud', /^s5:[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/],
];

/** How the computer calls a file that has come to it, until a prompt takes it. */
export const isStagingRef = (value: unknown): value is string => isText(value) && COMPUTER.test(value);

/** Undefined for a name that nobody gives. */
export const placeNamed = (name: string): Place | undefined => forms.find(([, form]) => form.test(name))?.[0];

export const placeOf = (attachment: PromptAttachment): Place | undefined =>
  'stagingRef' in attachment ? placeNamed(attachment.stagingRef) : 'prompt';
