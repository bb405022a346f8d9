import * as iap from 'expo-iap';
import { createAppStore } from './create-app-store';
import type { CreatePurchaseStore } from './port';

export const createPurchaseStore: CreatePurchaseStore = createAppStore(iap);
