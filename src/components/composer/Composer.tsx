import { useIsFocused } from 'expo-router';
import { useAppViewPool } from '../shell/app-core';
import { ComposerPane, type ComposerProps } from './ComposerPane';

/** The editor of prompts at the bottom of a screen. It edits one saved draft, and hands it to `onSend`. */
export function Composer(props: ComposerProps) {
  const focused = useIsFocused();
  const appInFront = useAppViewPool((pool) => pool.activeId !== null);
  return <ComposerPane {...props} focused={focused} enabled={focused && !appInFront} />;
}
