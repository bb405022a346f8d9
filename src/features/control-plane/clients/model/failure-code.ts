// How a computer names what went wrong. Its programs say it in different places.
import { fieldsOf, isName, textOr } from '../../../../../lib/json';

function bodyOf(error: unknown): unknown {
  try {
    return JSON.parse(textOr(fieldsOf(error)['body'], ''));
  } catch {
    return undefined;
  }
}

/** Undefined when the failure has no name, as from a program that does not know the address. */
export function failureCode(error: unknown): string | undefined {
  const { code, error: inner } = fieldsOf(bodyOf(error));
  return [fieldsOf(error)['code'], inner, fieldsOf(inner)['code'], code].find(isName);
}
