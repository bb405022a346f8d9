import { useState } from 'react';
import { ScrollView, View } from 'react-native';
import { fieldsOf } from '../../../lib/json';
import { showDialog } from '../../platform/dialog';
import { makeStyles } from '../../theme/make-styles';
import { usePress } from '../page-work/use-press';
import { useOrvoStore } from '../shell/app-core';
import { Button } from '../ui/Button';
import { Text } from '../ui/Text';
import { TextField } from '../ui/TextField';
import { FriendRequests } from './FriendRequests';
import { ManagementSection } from './ManagementSection';
import { useTabStyles } from './tab-styles';
import { inviteTexts as texts } from './texts';
import { tellFriendFailure } from './use-friend-action';
import { claimText, mobileFriendText as f } from './words';

interface AddTabProps {
  readonly onShowMyCard: () => void;
  readonly onShowScan: () => void;
}

/** Ways to become friends, and what came of those taken before. */
export function AddTab({ onShowMyCard, onShowScan }: AddTabProps) {
  const tab = useTabStyles();
  const styles = useStyles();
  const claimInvite = useOrvoStore((state) => state.claimInvite);
  const [text, setText] = useState('');
  const { busy, press } = usePress<'claim'>();
  const claim = () => {
    if (text.trim() === '') return;
    void press('claim', () => claimInvite(text), {
      done(status) {
        setText((now) => (now === text ? '' : now));
        showDialog({ title: claimText(status), dismissable: true });
      },
      failed(error) {
        if (fieldsOf(error)['code'] === 'invalid_request') showDialog({ title: f('error'), message: texts.noInvite, dismissable: true });
        else tellFriendFailure(error);
      },
    });
  };
  return (
    <ScrollView keyboardShouldPersistTaps="handled" style={tab.scroll} contentContainerStyle={tab.content}>
      <View style={styles.claim}>
        <Text variant="title" role="heading">
          {f('add')}
        </Text>
        <Text variant="caption" tone="quiet">
          {f('searchHint')}
        </Text>
        <TextField
          aria-label={f('token')}
          placeholder={f('token')}
          value={text}
          onChangeText={setText}
          maxLength={100}
          returnKeyType="send"
          onSubmitEditing={claim}
        />
        <Button label={f('claim')} busy={busy !== null} disabled={text.trim() === ''} onPress={claim} />
        <Text variant="caption" tone="faint">
          {f('permissionsHint')}
        </Text>
      </View>
      <View style={styles.ways}>
        <Button kind="secondary" icon="user" label={f('myCard')} onPress={onShowMyCard} style={styles.way} />
        <Button kind="secondary" icon="scan" label={f('scan')} onPress={onShowScan} style={styles.way} />
      </View>
      <FriendRequests />
      <View style={styles.claim}>
        <ManagementSection kind="invites" />
        <ManagementSection kind="blocks" />
      </View>
    </ScrollView>
  );
}

const useStyles = makeStyles(({ spacing, radius, size }) => ({
  claim: { gap: spacing.sm },
  ways: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  way: { flexGrow: 1, flexShrink: 1, minWidth: 140, minHeight: size.inputPill, borderRadius: radius.xl },
}));
