import { breakable } from '../../../lib/breakable';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';

/** A name in even letters, or something that matters. */
const MARKED = /(`[^`\n]+`|\*\*[^*\n]+\*\*)/;

/** Beyond it nothing is marked: it would hold up the page. */
const MOST_PIECES = 2000;

/** What an assistant writes to a friend of its owner: only two kinds of marks are drawn, and nothing in it can be opened or loaded. */
export function AgentText({ text }: { readonly text: string }) {
  const styles = useStyles();
  const words = breakable(text);
  const pieces = words.split(MARKED);
  if (pieces.length > MOST_PIECES) return words;
  // Every second piece is a marked one.
  return pieces.map((piece, place) => {
    if (place % 2 === 0) return piece;
    const isName = piece.startsWith('`');
    return (
      <Text key={place} variant="reading" style={isName ? styles.name : styles.strong}>
        {isName ? piece.slice(1, -1) : piece.slice(2, -2)}
      </Text>
    );
  });
}

const useStyles = makeStyles(({ monoFont }) => ({
  name: { fontFamily: monoFont, fontSize: 14 },
  strong: { fontWeight: '600' },
}));
