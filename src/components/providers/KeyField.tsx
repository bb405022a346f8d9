import { TextField, type TextFieldProps } from '../ui/TextField';

/** For a key that leads to the user's money: masked, and no keyboard, browser or phone is to remember it. */
export const KeyField = (field: Omit<TextFieldProps, 'secureTextEntry'>) => (
  <TextField {...field} secureTextEntry autoComplete="new-password" importantForAutofill="no" spellCheck={false} />
);
