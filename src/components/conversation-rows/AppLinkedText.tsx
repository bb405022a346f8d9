import { Text } from 'react-native';
import { breakable } from '../../../lib/breakable';
import { parseAppDeepLink } from '../../../shared/app-links/app-deep-link';
import { projectMentionEditor } from '../composer/mentions/mention-editor';
import { MobileAppLink } from '../mini-apps/MobileAppLink';

/** Each follows the list of apps: nobody means more of them. */
const MOST_NAMES = 300;

/** What the composer wrote, as it was written: apps and people by their names. */
export function AppLinkedText({ text }: { readonly text: string }) {
  const words = breakable(text);
  if (!words.includes('](orvo-')) return words;
  const { text: shown, mentions } = projectMentionEditor(words);
  if (mentions.length > MOST_NAMES) return shown;
  return (
    <>
      {mentions.map(({ id, href, displayStart, displayEnd }, index) => {
        const name = shown.slice(displayStart, displayEnd);
        return [
          shown.slice(mentions[index - 1]?.displayEnd ?? 0, displayStart),
          parseAppDeepLink(href) === null ? (
            <Text key={displayStart} style={{ textDecorationLine: 'underline' }}>
              {name}
            </Text>
          ) : (
            <MobileAppLink key={displayStart} id={id} href={href} isOwn>
              {name}
            </MobileAppLink>
          ),
        ];
      })}
      {shown.slice(mentions.at(-1)?.displayEnd ?? 0)}
    </>
  );
}
