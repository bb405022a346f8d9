// What a switch is, and the kinds that most of them are.
import type { Faults, FaultRule } from '../wire/faults';

export interface Switch {
  readonly id: string;
  /** The card on the page: what a person wants to try, or a computer. */
  readonly group: string;
  readonly title: string;
  /** Seldom wanted: the page folds it away. */
  readonly isRare?: boolean;
  /** Absent for what happens once, at each press. */
  readonly on?: () => boolean;
  press(): unknown;
}

export type SwitchKit = ReturnType<typeof createSwitchKit>;

export function createSwitchKit(faults: Faults) {
  return {
    /** On while its rules are in force. */
    lasting(id: string, group: string, title: string, ...rules: readonly FaultRule[]): Switch {
      let remove: readonly (() => void)[] = [];
      return {
        id,
        group,
        title,
        on: () => remove.length > 0,
        press() {
          const removing = remove;
          remove = removing.length > 0 ? [] : rules.map((rule) => faults.add(rule));
          for (const take of removing) take();
        },
      };
    },
    once: (id: string, group: string, title: string, press: () => unknown): Switch => ({ id, group, title, press }),
    /** To be pressed: the next request that the rule fits meets it. */
    next: (rule: FaultRule) => () => {
      faults.add({ times: 1, ...rule });
    },
    rarely: (one: Switch): Switch => ({ ...one, isRare: true }),
  };
}
