import { ScrollView } from 'react-native';
import { shellTexts } from '../shell/texts';
import { FriendRequests } from './FriendRequests';
import { ListNote } from './ListNote';
import { useTabStyles } from './tab-styles';

/** Who wants to talk, and whom one talks to. */
export function ConversationsTab() {
  const tab = useTabStyles();
  return (
    <ScrollView style={tab.scroll} contentContainerStyle={tab.content}>
      <FriendRequests />
      <ListNote kind="nothing" text={shellTexts.later} />
    </ScrollView>
  );
}
