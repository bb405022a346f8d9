// Apps in a text: for the engine a link, for the user the app's name.
import { appMarkdown, parseAppDeepLink } from '../../../../shared/app-links/app-deep-link';
import { markdownSpans } from './markdown-spans';

export interface Mention {
  readonly id: string;
  /** What the user reads. */
  readonly name: string;
  readonly href: string;
  /** The whole link in the text. */
  readonly start: number;
  readonly end: number;
}

export const unescapeLabel = (label: string): string => label.replace(/\\([\\[\]])/g, '$1');

/** A label has no bare "[": one that was typed before a mention must not become part of its name. */
const rules = { openCode: false, label: /(?:\\[^\n\r\u2028\u2029]|[^[\]\\\n])+/y, target: /orvo-app:\/\/[^\s)]+\)/y };

/** Links in code, and links that lead to no app, are text like any other. */
export function appMentions(text: string): readonly Mention[] {
  if (!text.includes('](orvo-app://')) return [];
  return markdownSpans(text, rules).flatMap(({ kind, start, end, label, target }) => {
    const link = kind === 'link' ? parseAppDeepLink(target) : null;
    return link === null ? [] : { id: link.appId, name: unescapeLabel(label), href: link.href, start, end };
  });
}

/** Puts an app in place of what was typed, with a blank behind it and the cursor behind that. */
export function insertAppMention(text: string, start: number, end: number, id: string, name: string) {
  const before = `${text.slice(0, start)}${appMarkdown(id, name)} `;
  return { text: before + text.slice(end), cursor: before.length };
}
