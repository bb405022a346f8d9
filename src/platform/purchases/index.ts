import type { CreatePurchaseStore } from './port';

export const createPurchaseStore = null as CreatePurchaseStore;
