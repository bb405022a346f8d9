import type { UseBackButton } from './port';

export const useBackButton: UseBackButton = () => undefined;
