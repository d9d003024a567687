import {
  EDITOR_FULL_WIDTH_CHANGED_EVENT,
  EDITOR_RAIL_MODES,
  EDITOR_RAIL_PREFERENCES_CHANGED_EVENT,
  readEditorFullWidth,
  readEditorRailPreferences,
  writeEditorFullWidth,
  writeEditorRailPreferences,
} from '../../editor/viewPreferences';
import { useTranslation } from '../../i18n';
import { SettingsSection, SettingsToggleRow, usePreference } from './settingsParts';

export function EditorTab() {
  const t = useTranslation();
  const [modes, changeModes] = usePreference(
    readEditorRailPreferences,
    writeEditorRailPreferences,
    EDITOR_RAIL_PREFERENCES_CHANGED_EVENT,
  );
  const [isWide, changeWidth] = usePreference(
    readEditorFullWidth,
    writeEditorFullWidth,
    EDITOR_FULL_WIDTH_CHANGED_EVENT,
  );
  return (
    <>
      <SettingsSection title={t('settings.editorRightSidebar')}>
        {EDITOR_RAIL_MODES.map((mode) => (
          <SettingsToggleRow
            key={mode}
            id={mode}
            label={t(`settings.editorRailModes.${mode}`)}
            description={t(`appInfo.railDescriptions.${mode}`)}
            enabled={modes[mode]}
            onToggle={() => changeModes((stored) => ({ ...stored, [mode]: !stored[mode] }))}
          />
        ))}
      </SettingsSection>
      <SettingsSection title={t('appInfo.writingLayout')}>
        <SettingsToggleRow
          id="wide-editor"
          label={t('settings.editorFullWidth')}
          description={t('settings.editorFullWidthDescription')}
          enabled={isWide}
          onToggle={() => changeWidth((stored) => !stored)}
        />
      </SettingsSection>
    </>
  );
}
