import type { ReactNode } from 'react';
import { View } from 'react-native';
import { useAppLink } from '../mini-apps/use-app-link';
import { useTextHold } from '../mini-apps/use-text-hold';
import { FeedbackText } from '../ui/link-wave/FeedbackText';
import type { AppInText, Paragraph } from './mentions/paragraphs';
import { ParagraphText } from './ParagraphText';

/** A paragraph of what is being written. Clicks go to the input below, except for those on the names of apps. */
export function MentionLine({ paragraph }: { readonly paragraph: Paragraph }) {
  return (
    <View aria-hidden style={{ pointerEvents: 'none' }}>
      <ParagraphText paragraph={paragraph} Name={Name} />
    </View>
  );
}

function Name({ app, children }: { readonly app: AppInText; readonly children: ReactNode }) {
  const { open, showMenu } = useAppLink(app.id, app.href);
  return (
    <FeedbackText {...useTextHold(open, showMenu)} style={{ pointerEvents: 'auto' }}>
      {children}
    </FeedbackText>
  );
}
