export type AppStateName = 'active' | 'inactive' | 'background';

/** Whether the app is in front. Script timers stand still while it is not, so deadlines are checked on return. */
export interface AppState {
  current(): AppStateName;
  subscribe(listener: (state: AppStateName) => void): () => void;
}
