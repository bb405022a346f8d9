// Imported before everything else: what the phone's script engine lacks and the app relies on. Lint refuses the rest.
import { repairAbortSignal } from './repair-abort-signal';

repairAbortSignal({ AbortController, AbortSignal });
