import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { FriendButton } from '../ui/FriendButton';
import { ListNote } from './ListNote';
import { mobileFriendText } from './words';

interface ListEndProps {
  readonly isGrowing: boolean;
  readonly hasMore: boolean;
  /** Why there is no further page. */
  readonly moreFailed: unknown;
  readonly more: () => void;
}

/** Below the rows: the way to further ones. */
export function ListEnd({ isGrowing, hasMore, moreFailed, more }: ListEndProps) {
  const styles = useStyles();
  return (
    <>
      {moreFailed !== null && !isGrowing && <ListNote kind="trouble" text={mobileFriendText('error')} />}
      {hasMore && (
        <View style={styles.more}>
          <FriendButton title={mobileFriendText('more')} busy={isGrowing} onPress={more} />
        </View>
      )}
    </>
  );
}

const useStyles = makeStyles(({ spacing }) => ({ more: { alignItems: 'center', paddingTop: spacing.sm } }));
