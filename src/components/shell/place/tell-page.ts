import { screenReader } from '../../../platform/screen-reader';

let front = '';

/** Says which page is in front, once. Where the focus goes then the phone decides. */
export function tellPage(id: string, name: string): void {
  if (id !== front) screenReader.say(name);
  front = id;
}
