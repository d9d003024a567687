import { CircleCheck, Eye, EyeOff, RadioTower, TriangleAlert } from 'lucide-react';
import { type ComponentType, type FormEvent, useEffect, useState } from 'react';
import { DEFAULT_AI_PROVIDER } from '../../../shared/ai/aiProvider';
import type { AIProviderRecord } from '../../../shared/records';
import { hostSentence, useTranslation } from '../../i18n';
import { openHelpArticle } from '../../session/helpRequest';
import { Button, Chip, classes, IconButton, SegmentedControl, Select, Spinner, TextField } from '../../ui';
import styles from './ProviderSettingsForm.module.css';
import { API_PROVIDER_PRESETS, getApiProviderPreset, matchApiProviderPreset } from './presets';

/** What the author has typed. A key that is null was not touched: the stored one stays. */
interface Draft {
  type: AIProviderRecord['providerType'];
  presetId: string;
  baseUrl: string;
  model: string;
  key: string | null;
}

const FIRST_PRESET = 'deepseek';

const draftOf = ({ providerType, baseUrl, model }: AIProviderRecord): Draft => ({
  type: providerType,
  presetId: providerType === 'api' ? matchApiProviderPreset(baseUrl) : FIRST_PRESET,
  baseUrl,
  model,
  key: null,
});

type Status = 'idle' | 'saving' | 'testing' | 'ok' | 'error';

const STATUS_ICONS: Record<Status, ComponentType> = {
  idle: RadioTower,
  saving: Spinner,
  testing: Spinner,
  ok: CircleCheck,
  error: TriangleAlert,
};

/** The stored key belongs to one server, and is not sent to another. */
const isSameServer = (one: string, other: string) =>
  URL.canParse(one) && URL.canParse(other) && new URL(one).origin === new URL(other).origin;

/** Nothing is kept until "Save" or "Test Connection" is pressed. */
export function ProviderSettingsForm() {
  const t = useTranslation();
  const { ai } = window.lorewick;
  const [provider, setProvider] = useState<AIProviderRecord | null>(null);
  const [draft, setDraft] = useState<Draft>({
    type: DEFAULT_AI_PROVIDER.providerType,
    presetId: FIRST_PRESET,
    baseUrl: DEFAULT_AI_PROVIDER.baseUrl,
    model: DEFAULT_AI_PROVIDER.model,
    key: null,
  });
  const [isKeyShown, showKey] = useState(false);
  const [models, setModels] = useState<string[]>([]);
  const [{ status, message }, setFeedback] = useState<{ status: Status; message: string }>({
    status: 'idle',
    message: '',
  });
  const isWorking = status === 'saving' || status === 'testing';
  const isApi = draft.type === 'api';
  const preset = getApiProviderPreset(draft.presetId);

  // Once: a change of language must not drop what was typed.
  useEffect(() => {
    ai.getProvider().then(
      (record) => {
        setProvider(record);
        setDraft(draftOf(record));
      },
      () => setFeedback({ status: 'error', message: t('settings.couldNotSaveProvider') }),
    );
  }, []);

  function edit(change: Partial<Draft>) {
    setDraft((current) => ({ ...current, ...change }));
    setFeedback((feedback) => ({ status: isWorking ? feedback.status : 'idle', message: '' }));
  }

  function choosePreset(presetId: string) {
    const { baseUrl, defaultModel } = getApiProviderPreset(presetId);
    edit({ presetId, ...(baseUrl && { baseUrl, model: defaultModel }) });
  }

  function chooseType(type: Draft['type']) {
    edit({ type });
    if (type === 'api') choosePreset(draft.presetId === 'custom' ? FIRST_PRESET : draft.presetId);
    else edit({ baseUrl: DEFAULT_AI_PROVIDER.baseUrl, model: DEFAULT_AI_PROVIDER.model });
  }

  /** Shows what the host has stored, unless the author went on typing meanwhile. */
  function take(record: AIProviderRecord, sent: Draft) {
    setProvider(record);
    setDraft((current) => (current === sent ? { ...draftOf(record), presetId: sent.presetId } : current));
  }

  const input = () => ({
    providerType: draft.type,
    baseUrl: draft.baseUrl,
    model: draft.model,
    apiKey: isApi ? draft.key : null,
  });

  async function save(event: FormEvent) {
    event.preventDefault();
    if (!provider || isWorking) return;
    setFeedback({ status: 'saving', message: '' });
    try {
      const answer = await ai.saveProvider({ id: provider.id, ...input() });
      take(answer.provider, draft);
      setFeedback({ status: 'ok', message: t('settings.providerSaved') });
    } catch (error) {
      console.error(error);
      setFeedback({ status: 'error', message: t('settings.couldNotSaveProvider') });
    }
  }

  /** The host saves before it tests. */
  async function test() {
    if (!provider || isWorking) return;
    setFeedback({ status: 'testing', message: '' });
    try {
      const result = await ai.testProvider(input());
      take(result.provider, draft);
      setModels(result.models);
      setFeedback(
        result.ok
          ? { status: 'ok', message: t('settings.connectionSuccess') }
          : { status: 'error', message: hostSentence(result.message, t('settings.connectionFailed')) },
      );
    } catch (error) {
      console.error(error);
      setFeedback({ status: 'error', message: hostSentence(error, t('settings.connectionFailed')) });
    }
  }

  const keyPlaceholder =
    provider?.hasApiKey && isSameServer(provider.baseUrl, draft.baseUrl)
      ? t(
          provider.isApiKeyTemporary
            ? 'settings.apiKeyTemporaryPlaceholder'
            : 'settings.apiKeyStoredPlaceholder',
        )
      : preset.requiresApiKey
        ? 'sk-…'
        : t('settings.apiKeyOptionalPlaceholder');
  const statusText = {
    testing: t('settings.testing'),
    saving: t('common.saving'),
    error: message || t('settings.connectionFailed'),
    ok: message,
    idle: message || t('appInfo.notTested'),
  }[status];
  const StatusIcon = STATUS_ICONS[status];

  return (
    <form className={styles.form} onSubmit={(event) => void save(event)}>
      <h2>{t('settings.aiProvider')}</h2>
      <div className={styles.group}>
        <span className={styles.label}>{t('settings.provider')}</span>
        <SegmentedControl
          label={t('settings.provider')}
          value={draft.type}
          onChange={chooseType}
          options={[
            { value: 'local', label: t('settings.ollamaLocal') },
            { value: 'api', label: t('settings.cloudApi') },
          ]}
        />
        <p className="meta">{t(isApi ? 'appInfo.cloudHint' : 'appInfo.localHint')}</p>
        {!isApi && (
          <button type="button" className={styles.help} onClick={() => openHelpArticle('ollama')}>
            {t('appInfo.ollamaHelp')}
          </button>
        )}
      </div>
      {isApi && (
        <Select
          label={t('settings.apiService')}
          hint={t('settings.apiServiceHint')}
          value={draft.presetId}
          onChange={choosePreset}
          options={API_PROVIDER_PRESETS.map(({ id, labelKey }) => ({
            value: id,
            label: t(`settings.apiPresets.${labelKey}`),
          }))}
        />
      )}
      <TextField
        label={t('settings.baseUrl')}
        value={draft.baseUrl}
        spellCheck={false}
        onChange={(baseUrl) => edit({ baseUrl, ...(isApi && { presetId: matchApiProviderPreset(baseUrl) }) })}
      />
      <TextField
        label={t('settings.model')}
        value={draft.model}
        spellCheck={false}
        onChange={(model) => edit({ model })}
      />
      {isApi && (
        <TextField
          label={
            preset.requiresApiKey
              ? t('settings.apiKey')
              : `${t('settings.apiKey')} ${t('settings.apiKeyOptional')}`
          }
          type={isKeyShown ? 'text' : 'password'}
          autoComplete="off"
          spellCheck={false}
          placeholder={keyPlaceholder}
          value={draft.key ?? ''}
          onChange={(key) => edit({ key })}
          end={
            <IconButton
              size="small"
              icon={isKeyShown ? EyeOff : Eye}
              label={t(isKeyShown ? 'appInfo.hideApiKey' : 'appInfo.showApiKey')}
              onClick={() => showKey(!isKeyShown)}
            />
          }
        />
      )}
      <div className={styles.actions}>
        <Button type="submit" tone="accent" disabled={!provider || isWorking}>
          {t(status === 'saving' ? 'common.saving' : 'common.save')}
        </Button>
        <Button disabled={!provider || isWorking} onClick={() => void test()}>
          {t(status === 'testing' ? 'settings.testing' : 'settings.testConnection')}
        </Button>
        <p role="status" className={classes(styles.status, styles[status])}>
          <StatusIcon />
          {statusText}
        </p>
      </div>
      {models.length > 0 && (
        <div className={styles.group}>
          <span className={styles.label}>{t('settings.availableModels')}</span>
          <div className={styles.models}>
            {models.map((model) => (
              <Chip key={model} pressed={model === draft.model} onClick={() => setDraft({ ...draft, model })}>
                {model}
              </Chip>
            ))}
          </div>
        </div>
      )}
    </form>
  );
}
