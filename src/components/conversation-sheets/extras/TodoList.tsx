import { View } from 'react-native';
import type { SessionExtras } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { ExtrasLine, NothingHere } from './ExtrasLine';
import { extrasTexts as texts } from './texts';

const done = { icon: 'check-circle', color: '#3fb96f', done: true, state: texts.isDone } as const;
const active = { icon: 'loader', color: '#7c8cff', state: texts.isActive } as const;
const open = { icon: 'circle' } as const;

const looks = new Map<string, typeof done | typeof active>([
  ['completed', done],
  ['done', done],
  ['in_progress', active],
  ['active', active],
]);

export function TodoList({ extras: { todos } }: { readonly extras: SessionExtras }) {
  if (todos.length === 0) return <NothingHere>{texts.noTodos}</NothingHere>;
  return (
    <View>
      {todos.map(({ content, status }, place) => (
        <ExtrasLine key={`${place} ${content}`} {...(looks.get(status) ?? open)} first={place === 0}>
          {content}
        </ExtrasLine>
      ))}
    </View>
  );
}
