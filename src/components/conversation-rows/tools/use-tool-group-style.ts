import { createContext, useContext } from 'react';
import type { ToolGroupStyle } from '../../../features/control-plane/catalog/model/tool-group-style';

/** The user's choice, made on the computer. */
export const ToolGroupStyleInForce = createContext<ToolGroupStyle>('count');

export const useToolGroupStyle = (): ToolGroupStyle => useContext(ToolGroupStyleInForce);
