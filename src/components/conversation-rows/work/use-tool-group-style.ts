import { createContext, useContext } from 'react';
import type { ToolGroupStyle } from './tool-group-style';

/** The user's choice, made on the computer. */
export const ToolGroupStyleInForce = createContext<ToolGroupStyle>('count');

export const useToolGroupStyle = (): ToolGroupStyle => useContext(ToolGroupStyleInForce);
