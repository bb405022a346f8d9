import { useState } from 'react';
import { useCore } from '../shell/app-core';
import { Card } from '../ui/rows/Card';
import { Text } from '../ui/Text';
import { TextField } from '../ui/TextField';
import { scenarioTexts as texts } from './scenario-texts';

/** Whoever tests the link says here what they are trying; it goes along with every report until the app ends. */
export default function LinkScenarioRow() {
  const { linkScenario, setLinkScenario } = useCore().diagnostics.telemetry;
  const [scenario, setScenario] = useState(() => linkScenario() ?? '');
  return (
    <Card label={texts.title}>
      <TextField
        label={texts.title}
        placeholder={texts.placeholder}
        value={scenario}
        maxLength={32}
        autoComplete="off"
        onChangeText={(text) => {
          setScenario(setLinkScenario(text) ?? '');
        }}
      />
      <Text variant="caption" tone="faint">
        {texts.note}
      </Text>
    </Card>
  );
}
