// Replies for people who look around: every third prompt asks something on the way, in another form each time.
import { askingSteps } from './forms';
import { replyTo } from './replies';
import type { Step } from './step';

export function createLivelyReplies(): (prompt: string) => readonly Step[] {
  const forms: readonly Step[] = Object.values(askingSteps);
  let prompts = 0;
  return (prompt) => {
    const steps = replyTo(prompt);
    const form = ++prompts % 3 === 0 ? forms[(prompts / 3 - 1) % forms.length] : undefined;
    return form === undefined ? steps : [...steps.slice(0, -1), form, ...steps.slice(-1)];
  };
}
