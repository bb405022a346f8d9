import { useState, type ReactNode } from 'react';
import { AppCoreProvider } from '../../src/components/shell/app-core';
import { createAppViews } from '../../src/features/app-shell/app-view-pool';
import { createAccountDoor } from '../../src/features/control-plane/account/account-door';
import type { AccountClient } from '../../src/features/control-plane/clients/account-client';
import type { AppCore } from '../../src/features/control-plane/runtime/app-core';
import { createLastAnswers } from '../../src/features/control-plane/storage/display/last-answers';
import type { createSampleStore } from './sample-store';

const nothing = () => undefined;
const appViews = createAppViews();
const lastAnswers = createLastAnswers();

/** Draws its children before a core that consists of a store, and of what a test says of the account service. */
export function SampleCore({
  store,
  account = {},
  drafts,
  children,
}: {
  readonly store: ReturnType<typeof createSampleStore>;
  readonly account?: object;
  readonly drafts?: AppCore['drafts'];
  readonly children: ReactNode;
}) {
  const [door] = useState(() =>
    createAccountDoor(
      () => account as AccountClient,
      () => false,
    ),
  );
  const diagnostics = { telemetry: { noteLinkBannerShown: nothing }, forensics: { registerModal: nothing } };
  return (
    <AppCoreProvider core={{ store, ...door, appViews, diagnostics, drafts, lastAnswers } as unknown as AppCore}>
      {children}
    </AppCoreProvider>
  );
}
