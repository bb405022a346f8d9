import { useState } from 'react';
import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { IconButton } from '../ui/IconButton';
import { Text } from '../ui/Text';
import { TextField } from '../ui/TextField';
import { everybody } from './friend-lists';
import { FriendChoice } from './FriendChoice';
import { useTabStyles } from './tab-styles';
import { mobileFriendText as f } from './words';

const kinds = ['orvoId', 'phone'] as const;

/** Finds friends by one of their names or numbers. `onSearch` gets what the list of friends is asked for. */
export function FriendSearch({ onSearch }: { readonly onSearch: (key: string) => void }) {
  const tab = useTabStyles();
  const { colors } = useTheme();
  const [text, setText] = useState('');
  const [kind, setKind] = useState<(typeof kinds)[number]>('orvoId');
  const search = () => {
    const wanted = text.trim();
    onSearch(wanted === '' ? everybody : JSON.stringify({ [kind]: wanted }));
  };
  return (
    <View style={tab.block}>
      <View style={tab.buttons}>
        <FriendChoice names={kinds} chosen={kind} onChoose={setKind} />
      </View>
      <TextField
        aria-label={f('search')}
        placeholder={f('search')}
        value={text}
        onChangeText={setText}
        maxLength={128}
        returnKeyType="search"
        onSubmitEditing={search}
        trailing={<IconButton icon="search" label={f('search')} color={colors.accentBright} onPress={search} />}
      />
      <Text variant="caption" tone="faint">
        {f('searchHint')}
      </Text>
    </View>
  );
}
