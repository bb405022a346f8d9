// What the forms accept, in the order in which they complain.
import { PASSWORD_RULE, passwordResetTexts, type signInTexts } from './texts';

export type SignInMode = (typeof signInTexts.modes)[number]['value'];

export const CODE_LENGTH = 6;
export const RESEND_SECONDS = 60;

export const isValidPhone = (phone: string): boolean => /^1\d{10}$/.test(phone.trim());

export const digitsOf = (text: string, most: number): string => text.replace(/\D/g, '').slice(0, most);

/** What fills in forms often writes the country before the number. */
export function phoneOf(text: string): string {
  const digits = text.replace(/\D/g, '');
  return (digits.length > 11 ? digits.replace(/^(00)?86/, '') : digits).slice(0, 11);
}

export const maskPhone = (phone: string): string => `${phone.slice(0, 3)}****${phone.slice(7)}`;

interface SignInForm {
  readonly mode: Exclude<SignInMode, 'qr'>;
  readonly phone: string;
  readonly password: string;
  readonly code: string;
  readonly agreed: boolean;
}

const isMissing = {
  phone: ({ phone }: SignInForm) => !isValidPhone(phone),
  password: ({ mode, password }: SignInForm) => mode === 'password' && password.length < 6,
  code: ({ mode, code }: SignInForm) => mode === 'code' && code.length !== CODE_LENGTH,
  agreement: ({ agreed }: SignInForm) => !agreed,
} as const;
export type SignInProblem = keyof typeof isMissing;

export const hasProblem = (form: SignInForm, problem: SignInProblem): boolean => isMissing[problem](form);

export const signInProblem = (form: SignInForm): SignInProblem | undefined =>
  (Object.keys(isMissing) as SignInProblem[]).find((problem) => hasProblem(form, problem));

export function passwordResetValidation(phone: string, code: string, password: string, confirmation: string): string | null {
  const { problems } = passwordResetTexts;
  if (!/^1\d{10}$/.test(phone)) return problems.phone;
  if (!/^\d{6}$/.test(code)) return problems.code;
  const length = Array.from(password).length;
  const mixed = [/[A-Z]/, /[a-z]/, /\d/].every((kind) => kind.test(password));
  if (length < 8 || length > 14 || /[\r\n]/.test(password) || !mixed) return PASSWORD_RULE;
  return password === confirmation ? null : problems.confirmation;
}
