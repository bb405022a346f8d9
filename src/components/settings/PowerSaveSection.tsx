import { View } from 'react-native';
import { useOrvoStore } from '../shell/app-core';
import { ChoiceRow } from '../ui/rows/ChoiceRow';
import { RowGroup } from '../ui/rows/RowGroup';
import { SectionTitle } from '../ui/rows/SectionTitle';
import { powerSaveTexts as texts } from './texts';

/** How much of its battery the phone spends on being up to date. */
export function PowerSaveSection() {
  const chosen = useOrvoStore((state) => state.powerSaveLevel);
  const setPowerSaveLevel = useOrvoStore((state) => state.setPowerSaveLevel);
  return (
    <>
      <SectionTitle title={texts.section} />
      <View role="radiogroup" aria-label={texts.section}>
        <RowGroup>
          {texts.levels.map(({ value, ...level }, place) => (
            <ChoiceRow
              key={value}
              {...level}
              first={place === 0}
              chosen={value === chosen}
              onChoose={() => {
                setPowerSaveLevel(value);
              }}
            />
          ))}
        </RowGroup>
      </View>
    </>
  );
}
