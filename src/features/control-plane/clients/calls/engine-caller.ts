// How the methods of the client are written: each takes the way to one computer and says what it asks there.
import type { OperationId, OperationParams, OperationReply } from '../../../../../shared/agent-contract/operations';
import type { RuntimeConfig } from '../../core/runtime-config';
import type { EngineRequestOptions } from '../engine-request-options';
import type { EngineRequests } from '../engine-requests';

/** For what moves much, or takes the computer a while. */
export const LONG_CALL_MS = 30_000;

/** `body` becomes JSON; a field without a value is left out of it. */
type Call = <Id extends OperationId>(
  operationId: Id,
  params: OperationParams<Id>,
  body?: object,
  options?: EngineRequestOptions,
) => Promise<OperationReply<Id>>;

export interface EngineCaller {
  readonly config: RuntimeConfig;
  readonly token: string;
  readonly call: Call;
  /** For what concerns the current workspace. */
  readonly inWorkspace: Call;
  /** For what must not pass through the cloud. */
  readonly direct: Call;
}

type AnyMethods = Readonly<Record<string, (pc: EngineCaller, ...args: never[]) => unknown>>;

/** The methods as the app calls them: with the configuration and the token of the present connection in front. */
type Published<Methods extends AnyMethods> = {
  readonly [Name in keyof Methods]: Methods[Name] extends (pc: EngineCaller, ...args: infer Args) => infer Reply
    ? (config: RuntimeConfig, token: string, ...args: Args) => Reply
    : never;
};

export function publish<Methods extends AnyMethods>(methods: Methods, { operationRequest }: EngineRequests): Published<Methods> {
  const callerOf = (config: RuntimeConfig, token: string): EngineCaller => {
    const callWith =
      (common: EngineRequestOptions): Call =>
      (operationId, params, body, options) =>
        operationRequest(config, operationId, params, { token, body: body && JSON.stringify(body), ...common, ...options });
    return {
      config,
      token,
      call: callWith({}),
      inWorkspace: callWith({ workspace: config.workspacePath }),
      direct: callWith({ directOnly: true }),
    };
  };
  return Object.fromEntries(
    Object.entries(methods).map(([name, method]) => [
      name,
      (config: RuntimeConfig, token: string, ...args: never[]) => method(callerOf(config, token), ...args),
    ]),
  ) as Published<Methods>;
}

/** Keeps the rows of a group checked against what a method is. */
export const engineCalls = <Methods extends AnyMethods>(methods: Methods): Methods => methods;
