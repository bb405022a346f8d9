// What an assistant of a group works with, and who decides that.
import type { GroupMember, GroupSettings, GroupView } from './group-records';

interface EffectiveMemberSettings extends Required<GroupSettings> {
  /** The member has something of its own. */
  readonly customized: boolean;
}

const trimmed = ({ workspace = '', modelProvider = '', modelId = '', thinkingLevel = '' }: GroupSettings = {}) => ({
  workspace: workspace.trim(),
  thinkingLevel: thinkingLevel.trim(),
  model: { modelProvider: modelProvider.trim(), modelId: modelId.trim() },
});
type Model = ReturnType<typeof trimmed>['model'];

/** Neither says anything without the other. */
const isChosen = ({ modelProvider, modelId }: Model) => modelProvider !== '' && modelId !== '';

export function resolveEffectiveMemberSettings(group?: GroupSettings, member?: GroupSettings): EffectiveMemberSettings {
  const [usual, own] = [trimmed(group), trimmed(member)];
  const model = [own.model, usual.model].find(isChosen) ?? { modelProvider: '', modelId: '' };
  return {
    workspace: own.workspace || usual.workspace,
    ...model,
    thinkingLevel: own.thinkingLevel || usual.thinkingLevel,
    customized: own.workspace !== '' || own.thinkingLevel !== '' || isChosen(own.model),
  };
}

/** Whoever made the group, and whoever the member belongs to. */
export const canEditGroupMemberSettings = (
  group: Pick<GroupView, 'creatorId'> | undefined,
  member: Pick<GroupMember, 'accountId'> | undefined,
  viewer: string | undefined,
): boolean => group !== undefined && member !== undefined && Boolean(viewer) && (group.creatorId === viewer || member.accountId === viewer);
