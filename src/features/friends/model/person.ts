// Somebody as the account service and the computers tell of them. What is missing there is empty here.
import { fieldsOf, textOr } from '../../../../lib/json';

export interface Person {
  readonly nickname: string;
  /** What the user calls them. */
  readonly remark: string;
  readonly orvoId: string;
  readonly avatar: string;
}

export function readPerson(record: unknown): Person {
  const { nickname, remark, orvoId, avatar } = fieldsOf(record);
  return { nickname: textOr(nickname, ''), remark: textOr(remark, ''), orvoId: textOr(orvoId, ''), avatar: textOr(avatar, '') };
}
