// The assistant's tools at work: calls that change files or look at pictures, the list of what is to do, helpers of its own.
import type { Todo } from '../sessions/session';
import type { Player, Scribe } from './scribe';
import type { Pause, SpawnStep, ToolStep } from './step';

/**
 * Plays the steps that need a tool call, as generators that yield their waits to whoever drives
 * the turn. Each of them opens its call through the scribe, which returns the id, changes the
 * session through the pen after the pauses, and closes the call with that id. Since time passes at
 * a yield, state that the user can change meanwhile is read again afterwards.
 */
const marks: Readonly<Record<string, Todo['status']>> = { x: 'completed', '>': 'in_progress', '-': 'abandoned', '!': 'blocked' };

const todoOf = (line: string): Todo => {
  const status = marks[line.charAt(0)];
  // The second character decides whether the first is a mark: "> test" is "test" in progress,
  // ">test" is pending as it stands.
  return status !== undefined && line.charAt(1) === ' ' ? { content: line.slice(2), status } : { content: line, status: 'pending' };
};

const fileOf = (line: string) => {
  const [path = '', additions = '0', deletions = '0'] = line.split(' ');
  return { path, additions: Math.abs(Number(additions)), deletions: Math.abs(Number(deletions)) };
};

/** Answers false when the user did not allow it: the turn ends there. */
export function* runTool(step: ToolStep, { pen, interactions, picture }: Player, scribe: Scribe): Generator<Pause, boolean, unknown> {
  const { run, title, args = {}, updates = [], result, ms = 900, files, looksAt, fails, needs } = step;
  const toolCallId = yield* scribe.call(run, title, args);
  // A step's wish to ask is not enough: the session must also require permission for this tool,
  // otherwise the call runs on without a request.
  if (needs !== undefined && interactions.needsPermission(pen.read().id, run)) {
    const request = interactions.requestPermission(pen.read().id, { tool: run, title: needs, args });
    if ((yield { request }) === 'deny') {
      pen.endTool(toolCallId, { status: 'error', error: '用户拒绝了这次操作' });
      yield* scribe.write('text', '好的，我不执行这一步。需要时再告诉我。');
      return false;
    }
  }
  /** One with a folder in its name lies in the workspace, where the answer can point at it. */
  const seen = (name: string) => ({
    ...picture(name),
    ...(name.includes('/') ? { path: `${pen.read().workspace}/${name}` } : {}),
    viewEvidence: 'inspect',
  });
  for (const update of updates) {
    // The updates share the running time with one last slice before the end: 900 ms and two
    // updates make three waits of 300, and no updates leave one wait of 900.
    yield { ms: ms / (updates.length + 1) };
    pen.updateTool(toolCallId, { title: update });
  }
  yield { ms: ms / (updates.length + 1) };
  pen.endTool(toolCallId, {
    status: fails === undefined ? 'success' : 'error',
    ...(fails === undefined ? {} : { error: fails }),
    ...(result === undefined ? {} : { result }),
    ...(looksAt === undefined ? {} : { images: looksAt.map(seen) }),
    ...(files === undefined ? {} : { fileChanges: files.map(fileOf) }),
  });
  // True for a failed call as well: only a refusal ends the turn, and a tool's error lets the next
  // step follow.
  return true;
}

export function* writePlan(lines: readonly string[], phase: string | undefined, { pen }: Player, scribe: Scribe): Generator<Pause> {
  // The phase goes onto every entry, and without one the key is left out altogether.
  const todos = lines.map((line) => ({ ...todoOf(line), ...(phase === undefined ? {} : { phase }) }));
  const toolCallId = yield* scribe.call('todo', '更新待办', {});
  yield { ms: 80 };
  pen.setTodos(todos);
  pen.endTool(toolCallId, { status: 'success', todoSnapshot: { items: todos } });
}

const usedTools = [
  ['read', 'src/index.ts'],
  ['grep', '搜索调用的地方'],
  ['bash', 'npm test'],
  ['edit', 'src/index.ts'],
] as const;

/** Helpers start together and end one after another. */
export function* spawnAgents({ spawn, agents }: SpawnStep, { pen, makeId }: Player, scribe: Scribe): Generator<Pause> {
  const parentToolCallId = yield* scribe.call('task', spawn, { agents: agents.length });
  const started = agents.map(({ name, task, ...agent }) => {
    const subagentId = makeId('sub');
    const startedAt = pen.now();
    pen.startSubagent({ subagentId, parentToolCallId, nickname: name, identity: 'task', task, status: 'running', startedAt });
    return { ...agent, subagentId, startedAt };
  });
  // Reads the session afresh at each call, because a helper can be aborted during a pause and the
  // entries in `started` would not show it.
  const isStopped = (id: string) => pen.read().subagents.some(({ subagentId, status }) => subagentId === id && status === 'aborted');
  for (const [at, { subagentId, summary, startedAt, calls = 3 + at, ends }] of started.entries()) {
    for (const [place, half] of [0.5, 1].entries()) {
      // Half the calls, rounded up, then all: the first helper's default of 3 gives 2 and 3, so it
      // shows "bash" and then "edit" from the list above.
      const toolCount = Math.ceil(calls * half);
      const [currentTool, currentToolDetail] = usedTools[toolCount % usedTools.length] ?? usedTools[0];
      // Built once per round, so the empty message before the pause and the filled one after it
      // share an id and a creation time.
      const said = { id: `sa_${subagentId}_${place}`, sessionId: pen.read().id, role: 'assistant', createdAt: pen.now() };
      const say = (fields: object) => {
        pen.note({}, { type: 'subagent.message', data: { subagentId, message: { ...said, ...fields } } });
      };
      say({ parts: [] });
      yield { ms: 700 };
      // Ends only the rounds of this helper; the check after the loop then moves on to the next
      // one.
      if (isStopped(subagentId)) break;
      const lastText = summary.slice(0, Math.ceil(summary.length * half));
      pen.changeSubagent(subagentId, 'subagent.progress', {
        currentTool,
        currentToolDetail,
        toolCount,
        contextTokens: 2700 * toolCount,
        tokens: 3100 * toolCount,
        lastText,
      });
      const usage = { inputTokens: 900, outputTokens: 240 };
      say({ parts: [{ id: 'p_0', kind: 'text', text: lastText }], usage, finishReason: 'stop' });
    }
    if (isStopped(subagentId)) continue;
    yield { ms: 900 };
    // Checked once more after the last pause, so that a helper aborted in that time is not ended a
    // second time.
    if (!isStopped(subagentId)) pen.endSubagent(subagentId, ends, { summary, durationMs: Math.max(0, pen.now() - startedAt) });
  }
  // The parent call succeeds however its helpers ended; their own ends are kept with each of them.
  pen.endTool(parentToolCallId, { status: 'success' });
}
