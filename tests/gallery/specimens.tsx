import type { ComponentType } from 'react';
import { NoComputer, Picker, Profile } from './Profile';
import { SignIn } from './SignIn';
import { UiKit } from './UiKit';

export const specimens: Readonly<Record<string, ComponentType>> = {
  kit: UiKit,
  'sign-in': SignIn,
  profile: Profile,
  picker: Picker,
  'no-computer': NoComputer,
};
