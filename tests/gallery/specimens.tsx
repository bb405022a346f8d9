/*
 * Gathers the sample components under short names, in one table that the gallery's entry both
 * lists as links and searches for the name in the address.
 */
import type { ComponentType } from 'react';
import { CloudChatSample } from './CloudChat';
import { Composer, ComposerStates } from './Composer';
import { Dialogs } from './Dialogs';
import { Foreign } from './Foreign';
import { NoComputer, Picker } from './Picker';
import { Purchase } from './Purchase';
import { RichText } from './RichText';
import { Rows } from './Rows';
import { SignIn } from './SignIn';
import { UiKit } from './UiKit';

/**
 * The links appear in this order. The type promises a component for any string, so a lookup still
 * needs a fallback.
 */
export const specimens: Readonly<Record<string, ComponentType>> = {
  kit: UiKit,
  'rich-text': RichText,
  rows: Rows,
  composer: Composer,
  'composer-states': ComposerStates,
  dialogs: Dialogs,
  foreign: Foreign,
  'sign-in': SignIn,
  picker: Picker,
  'no-computer': NoComputer,
  purchase: Purchase,
  'cloud-chat': CloudChatSample,
};
