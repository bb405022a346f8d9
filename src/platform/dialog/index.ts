import { createDialogs } from './create-dialogs';
import type { DialogButton, DialogRequest } from './port';

export const dialogs = createDialogs();
export const showDialog = dialogs.show;

/** A question with two answers: false for the button "cancel", true for the other one. */
export const askInDialog = ({ buttons, ...question }: DialogRequest & { readonly buttons: readonly DialogButton[] }) =>
  new Promise<boolean>((resolve) => {
    const answering = (button: DialogButton) => ({
      ...button,
      onPress() {
        resolve(button.style !== 'cancel');
      },
    });
    showDialog({ ...question, buttons: buttons.map(answering) });
  });
