// The computer's apps as the phone remembers them: enough to show and open each before the computer has answered.
import { fieldsOf, isName, present, textOr } from '../../../../lib/json';
import type { ExtItem } from '../../control-plane/clients/model/mini-app-records';

export const rememberedOf = ({ id, name, version, hasMobileUi, mobilePackageVersion, mobileContentHash, visibility, source }: ExtItem) => ({
  id,
  name,
  version,
  hasMobileUi,
  mobilePackageVersion,
  mobileContentHash,
  ...present({ visibility, source }),
});

/** The apps of a saved list; what is none is left out. */
export function readRemembered(rows: readonly unknown[]): readonly ExtItem[] {
  return rows.flatMap((row): readonly ExtItem[] => {
    const { id, name, version, hasMobileUi, mobilePackageVersion, mobileContentHash, visibility, source } = fieldsOf(row);
    if (!isName(id)) return [];
    return [
      {
        ...present({
          visibility: visibility === 'private' || visibility === 'public' ? visibility : undefined,
          source: textOr(source, undefined),
        }),
        id,
        installationState: 'cached',
        name: textOr(name, '') || id,
        version: textOr(version, ''),
        description: '',
        status: '',
        hasMobileUi: hasMobileUi === true,
        mobilePackageVersion: textOr(mobilePackageVersion, ''),
        mobileContentHash: textOr(mobileContentHash, null),
        mobilePages: [],
        mobileRelayCommands: [],
        mobileCapabilities: [],
      },
    ];
  });
}
