import { useEffect, useEffectEvent, useState } from 'react';
import { View } from 'react-native';
import { isAbort } from '../../../lib/coded-error';
import { buildAppDeepLink, parseAppDeepLink } from '../../../shared/app-links/app-deep-link';
import { validAppId } from '../../../shared/app-links/app-id';
import { failureText } from '../../features/control-plane/core/failure-text';
import type { AppMenuTarget } from '../../features/control-plane/core/state';
import { personName } from '../../features/friends/model/person-name';
import type { Review } from '../../features/market/model/market-answers';
import { makeStyles } from '../../theme/make-styles';
import { usePress } from '../page-work/use-press';
import { useOrvoStore } from '../shell/app-core';
import { useOpenModal } from '../shell/use-open-modal';
import { SheetModal } from '../status/SheetModal';
import { NoteBox } from '../ui/NoteBox';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { AppDetails } from './AppDetails';
import { AppReviews } from './AppReviews';
import { AppSource } from './AppSource';
import { menuTexts as texts } from './texts';
import { useAppsInStep } from './use-apps-in-step';

/** What can be done with one app, wherever its name was held. It belongs to no page. */
export default function AppActionSheet() {
  const target = useOrvoStore((state) => state.appMenu);
  return target !== null && <Menu key={target.id} target={target} />;
}

/** One thing at a time; what fails is said at the top. */
export type Task = (work: () => Promise<void>) => void;

function Menu({ target }: { readonly target: AppMenuTarget }) {
  const styles = useStyles();
  const { id } = target;
  useOpenModal('app-menu');
  useAppsInStep();
  const show = useOrvoStore((state) => state.showAppMenu);
  const app = useOrvoStore((state) => state.apps.find((each) => each.id === id));
  const installing = useOrvoStore((state) => state.installingApps.has(id));
  const [section, setSection] = useState(target.section ?? 'detail');
  const [message, setMessage] = useState('');
  // It outlasts a look at the menu's other views.
  const [review, setReview] = useState<Review>({ score: 0, comment: '' });
  const { busy, press } = usePress<'task'>();
  useOffer(id, app !== undefined, setMessage);

  const isInstalled = app?.installed === true;
  const [wasInstalled, setWasInstalled] = useState(isInstalled);
  if (isInstalled !== wasInstalled) {
    // What was said of the app is no longer true.
    setWasInstalled(isInstalled);
    setMessage('');
  }

  const close = () => void show(null);
  const run: Task = (work) => {
    setMessage('');
    void press('task', work, {
      failed(error) {
        if (!isAbort(error)) setMessage(failureText(error, texts.failed));
      },
    });
  };
  const isBusy = busy !== null || installing;
  const toDetails = () => {
    setMessage('');
    setSection('detail');
  };
  return (
    <SheetModal
      aboveAllPages
      fields="first"
      title={personName(app?.name, id)}
      aside={
        isBusy && (
          <View style={styles.busy} accessible aria-label={texts.busy}>
            <Spinner size={14} />
            <Text variant="caption" tone="quiet">
              {texts.busy}
            </Text>
          </View>
        )
      }
      close={texts.closeSpoken}
      beside={texts.close}
      onClose={close}
      {...(section !== 'detail' && { height: '72%' })}
    >
      {message !== '' && (
        <View style={section !== 'detail' && styles.message}>
          <NoteBox role="alert" kind="error" text={message} />
        </View>
      )}
      {section === 'detail' && (
        <AppDetails
          id={id}
          link={linkOf(target)}
          app={app}
          isBusy={isBusy}
          run={run}
          tell={setMessage}
          onClose={close}
          onShow={setSection}
        />
      )}
      {section === 'reviews' && <AppReviews id={id} own={review} onWrite={setReview} isBusy={isBusy} run={run} onBack={toDetails} />}
      {section === 'source' && <AppSource id={id} isBusy={isBusy} run={run} onBack={toDetails} />}
    </SheetModal>
  );
}

/** The link that has led here, if it is one of this app; null for an app that no link can name. */
function linkOf({ id, href }: AppMenuTarget) {
  const given = parseAppDeepLink(href);
  if (given?.appId === id) return given;
  return validAppId(id) ? parseAppDeepLink(buildAppDeepLink(id)) : null;
}

/** What the market says of the app. That it says nothing matters only where nobody else knows the app. */
function useOffer(id: string, isKnown: boolean, tell: (message: string) => void): void {
  const refresh = useOrvoStore((state) => state.refreshOffer);
  const failed = useEffectEvent((error: unknown) => {
    if (!isKnown && !isAbort(error)) tell(failureText(error, texts.failed));
  });
  useEffect(() => {
    let isOpen = true;
    refresh(id).catch((error: unknown) => {
      if (isOpen) failed(error);
    });
    return () => {
      isOpen = false;
    };
  }, [refresh, id]);
}

const useStyles = makeStyles(({ spacing }) => ({
  busy: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  message: { paddingHorizontal: spacing.xl, paddingBottom: spacing.sm },
}));
