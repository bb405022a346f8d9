import { lazy, Suspense, type ComponentType } from 'react';
import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';

/** A page whose script stays out of the way until it is opened, or until the first screen stands. */
export function lazyPage(load: () => Promise<ComponentType>): ComponentType {
  const Page = lazy(async () => ({ default: await load() }));
  return function LazyPage() {
    return (
      <Suspense fallback={<Nothing />}>
        <Page />
      </Suspense>
    );
  };
}

const Nothing = () => <View style={useStyles().page} />;

const useStyles = makeStyles(({ colors }) => ({ page: { flex: 1, backgroundColor: colors.bgBase } }));
