// How a computer names what went wrong. Its programs say it in different places.
import { fieldsOf, isName, parseJson, textOr } from '../../../../../lib/json';

/** Undefined when the failure has no name, as from a program that does not know the address. */
export function failureCode(error: unknown): string | undefined {
  const { code: own, body } = fieldsOf(error);
  const { code, error: inner } = fieldsOf(parseJson(textOr(body, '')));
  return [own, inner, fieldsOf(inner)['code'], code].find(isName);
}
