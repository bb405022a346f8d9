import { TextField, type TextFieldProps } from './TextField';

interface SearchFieldProps extends Omit<TextFieldProps, 'label' | 'icon' | 'compact' | 'words' | 'aria-label'> {
  /** What is looked through. */
  readonly name: string;
}

/** Looks for something in the list below it. */
export const SearchField = ({ name, ...field }: SearchFieldProps) => (
  <TextField compact icon="search" aria-label={name} placeholder={name} enterKeyHint="search" {...field} />
);
