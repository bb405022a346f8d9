import { useState } from 'react';
import { useTheme } from '../../theme/AppThemeProvider';
import { IconButton } from '../ui/IconButton';
import { TextField, type TextFieldProps } from '../ui/TextField';
import { signInTexts as texts } from './texts';

/** For the password of the account, which can be looked at. */
export function PasswordField(field: Omit<TextFieldProps, 'secureTextEntry' | 'trailing'>) {
  const { ink } = useTheme();
  const [shown, setShown] = useState(false);
  return (
    <TextField
      {...field}
      secureTextEntry={!shown}
      autoComplete="current-password"
      trailing={
        <IconButton
          icon={shown ? 'eye-off' : 'eye'}
          label={shown ? texts.hidePassword : texts.showPassword}
          color={ink.faint}
          onPress={() => {
            setShown(!shown);
          }}
        />
      }
    />
  );
}
