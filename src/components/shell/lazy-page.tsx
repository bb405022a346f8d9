import { useLayoutEffect, useState, type ComponentType } from 'react';
import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';

/**
 * A page whose script stays out of the way until it is opened, or until the first screen stands. A script that is there draws at
 * once: React's own way to wait would keep the page empty for a third of a second.
 */
export function lazyPage(load: () => Promise<ComponentType>): ComponentType {
  let loaded: ComponentType | undefined;
  return function LazyPage() {
    const [Page, setPage] = useState(() => loaded);
    useLayoutEffect(() => {
      if (loaded !== undefined) return;
      load().then(
        (page) => {
          loaded = page;
          setPage(() => page);
        },
        (error: unknown) => {
          setPage(() => {
            throw error;
          });
        },
      );
    }, []);
    return Page === undefined ? <Nothing /> : <Page />;
  };
}

const Nothing = () => <View style={useStyles().page} />;

const useStyles = makeStyles(({ colors }) => ({ page: { flex: 1, backgroundColor: colors.bgBase } }));
