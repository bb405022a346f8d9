import { createDialogs } from './create-dialogs';

export const dialogs = createDialogs();
export const showDialog = dialogs.show;
