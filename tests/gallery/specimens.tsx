import type { ComponentType } from 'react';
import { SignIn } from './SignIn';
import { UiKit } from './UiKit';

export const specimens: Readonly<Record<string, ComponentType>> = { kit: UiKit, 'sign-in': SignIn };
