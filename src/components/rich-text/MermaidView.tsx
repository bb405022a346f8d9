import { useEffect } from 'react';
import { Drawing, prepareDiagrams } from '../../platform/drawings';
import { useTheme } from '../../theme/AppThemeProvider';
import { CodeBlock } from './CodeBlock';

interface MermaidViewProps {
  readonly source: string;
  /** More of it is coming. */
  readonly open?: boolean;
}

/** What the assistant has written stands there until it is drawn: then nothing moves twice, and nothing is missing where nobody can. */
export function MermaidView({ source, open = false }: MermaidViewProps) {
  const { colors } = useTheme();
  useEffect(() => {
    if (open) prepareDiagrams();
  }, [open]);
  const written = <CodeBlock text={source} />;
  return open ? written : <Drawing kind="diagram" source={source} color={colors.text1} until={written} />;
}
