import { INCOMPLETE_IMAGE_PLACEHOLDER } from 'remend';

/** What stands for a picture that is not shown. Nothing as long as its address is still arriving. */
export function pictureName({ address, name }: { readonly address: string; readonly name: string }): string {
  if (address === INCOMPLETE_IMAGE_PLACEHOLDER) return '';
  if (name.trim() !== '') return name;
  const file = /^data:/i.test(address) ? '' : (address.split(/[\\/]/).at(-1) ?? '');
  return file === '' ? '图片' : file;
}
