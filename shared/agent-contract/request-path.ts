// How the path of a request is written: `{name}` is one encoded value, `{?a,b}` a query of the values that were given.
import { codedError } from '../../lib/coded-error';

type Value = string | number | boolean;
type Names<List extends string> = List extends `${infer Name},${infer Rest}` ? Name | Names<Rest> : List;
type Single<Template extends string> = Template extends `${string}{${infer Name}}${infer Rest}`
  ? (Name extends `?${string}` ? never : Name) | Single<Rest>
  : never;
type Queried<Template extends string> = Template extends `${string}{?${infer List}}` ? Names<List> : never;

/** The parameters that a template names: those in the path are needed, those of its query are not. */
export type TemplateParams<Template extends string> = { readonly [Name in Single<Template>]: Value } & {
  readonly [Name in Queried<Template>]?: Value | undefined;
};

const encodeForm = (value: Value) =>
  encodeURIComponent(String(value).replace(/[\ud800-\udfff]/gu, '\ufffd'))
    .replace(/[!'()~]/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`)
    .replace(/%20/g, '+');

/** "?" and the given entries in their order, as forms write them; nothing when none has a value. */
export function formQuery(entries: Readonly<Record<string, Value | undefined>>): string {
  const pairs = Object.entries(entries).flatMap(([name, value]) =>
    value === undefined || value === '' ? [] : [`${encodeForm(name)}=${encodeForm(value)}`],
  );
  return pairs.length > 0 ? `?${pairs.join('&')}` : '';
}

export function expandPath(template: string, params: Readonly<Record<string, Value | undefined>>): string {
  return template.replace(/\{(\??)([^}]+)\}/g, (_, query: string, names: string) =>
    query === ''
      ? encodeURIComponent(String(params[names]))
      : formQuery(Object.fromEntries(names.split(',').map((name) => [name, params[name]]))),
  );
}

/** Refuses a path with a "." or ".." segment: the network would drop it together with the segment before, and call something else. */
export function plainPath(path: string): string {
  if (/\/(?:\.|%2e){1,2}(?:\/|$)/i.test(path.replace(/[?#].*/s, ''))) throw codedError('agent_path_unsafe');
  return path;
}
