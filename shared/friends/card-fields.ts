import { fieldsOf, parseJson, type JsonRecord } from '../../lib/json';

/** Four times what a letter holds. To read more takes long, and a friend may send many of them. */
const LONGEST = 65_536;

/** What a text says that may be a card; nothing for any other text. */
export const cardFields = (text: string | null | undefined): JsonRecord =>
  text?.startsWith('{') === true && text.length <= LONGEST ? fieldsOf(parseJson(text)) : {};
