import type { ComponentType } from 'react';
import { UiKit } from './UiKit';

export const specimens: Readonly<Record<string, ComponentType>> = { kit: UiKit };
