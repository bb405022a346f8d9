import type { ReactNode } from 'react';
import { AppCoreProvider } from '../../src/components/shell/app-core';
import { createAppViews } from '../../src/features/app-shell/app-view-pool';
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
  const diagnostics = { telemetry: { noteLinkBannerShown: nothing }, forensics: { registerModal: nothing } };
  return (
    <AppCoreProvider core={{ store, accountClient: () => account, appViews, diagnostics, drafts, lastAnswers } as unknown as AppCore}>
      {children}
    </AppCoreProvider>
  );
}
