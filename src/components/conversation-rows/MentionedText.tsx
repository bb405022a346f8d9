import { Text } from 'react-native';
import { projectMentionEditor } from '../composer/mentions/mention-editor';

/** What the composer wrote, as it was written: apps and people by their names. */
export function MentionedText({ text }: { readonly text: string }) {
  if (!text.includes('](orvo-')) return text;
  const { text: shown, mentions } = projectMentionEditor(text);
  return (
    <>
      {mentions.map(({ displayStart, displayEnd }, index) => [
        shown.slice(mentions[index - 1]?.displayEnd ?? 0, displayStart),
        <Text key={displayStart} style={{ textDecorationLine: 'underline' }}>
          {shown.slice(displayStart, displayEnd)}
        </Text>,
      ])}
      {shown.slice(mentions.at(-1)?.displayEnd ?? 0)}
    </>
  );
}
