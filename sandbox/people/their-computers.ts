// What people's computers are to others: where letters arrive, whose assistant can be asked, which apps hear of a card.
import { fieldsOf, isText, parseJson } from '../../lib/json';
import type { ComputerFacts } from '../cloud/computers';
import type { Power } from '../cloud/power';
import type { Engine } from '../engine/engine';
import type { Card } from './cards';
import type { Assistant } from './post';

/** Somebody's computer, as others see it. */
export interface KnownComputer {
  readonly id: string;
  readonly name: string;
  readonly isReached: () => boolean;
}

interface Computer extends Pick<ComputerFacts, 'id' | 'name' | 'ownerId' | 'generation'> {
  readonly power: Power;
  readonly engine: Engine;
}

export function theirComputers(all: () => readonly Computer[], nameOf: (person: number) => string) {
  // The oldest programs know no friends.
  const known = () => all().filter(({ generation }) => generation !== 'old');
  return {
    computersOf: (person: number): readonly KnownComputer[] =>
      known()
        .filter(({ ownerId }) => ownerId === person)
        .map(({ id, name, power }) => ({ id, name, isReached: () => power.on })),
    assistant(computer: string): Assistant | undefined {
      const found = known().find(({ id }) => id === computer);
      if (found === undefined) return undefined;
      const { ownerId, power, engine } = found;
      return { owner: ownerId, isAwake: () => power.on, work: (text, from) => engine.work(text, nameOf(from)) };
    },
    /** Whoever invites to an app reaches it on the other's computers. */
    cameCard({ id, to, type, text, payload }: Card): void {
      const { app_id: app } = fieldsOf(parseJson(payload));
      for (const { ownerId, power, engine } of all())
        if (ownerId === to && power.on && isText(app) && engine.apps.has(app))
          engine.apps.tell('ext.intent.received', app, { intent: 'friends.card', payload: { cardId: id, type, text, payload } });
    },
  };
}
