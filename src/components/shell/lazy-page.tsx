import { useLayoutEffect, useState, type ComponentType } from 'react';
import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';

/**
 * A page whose script stays out of the way until it is opened or loaded ahead. What is there draws at once: React's own way to wait
 * would keep the page empty for a third of a second.
 */
export function lazyPage(read: () => Promise<ComponentType>) {
  let page: ComponentType | undefined;
  const load = async () => (page ??= await read());

  function LazyPage() {
    const [Page, show] = useState(() => page);
    useLayoutEffect(() => {
      if (page !== undefined) return;
      load().then(
        (loaded) => {
          show(() => loaded);
        },
        (error: unknown) => {
          show(() => {
            throw error;
          });
        },
      );
    }, []);
    return Page === undefined ? <Nothing /> : <Page />;
  }
  return Object.assign(LazyPage, { load });
}

const Nothing = () => <View style={useStyles().page} />;

const useStyles = makeStyles(({ colors }) => ({ page: { flex: 1, backgroundColor: colors.bgBase } }));
