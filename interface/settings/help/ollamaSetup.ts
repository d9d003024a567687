export const OLLAMA_DOWNLOAD_URL = 'https://ollama.com/download';

export const OLLAMA_SETUP_STEPS = [
  'download',
  'install',
  'pullModel',
  'keepRunning',
  'enablePlugin',
  'connectLorewick',
  'test',
] as const;

interface OllamaHelpModel {
  /** The translation key of the model's note is `help.ollama.modelNotes.<noteKey>`. */
  noteKey: string;
  /** The model's name in Ollama. */
  pullName: string;
  libraryUrl: string;
  sizeLabel: string;
  minRamGb: number;
}

const model = (noteKey: string, pullName: string, sizeLabel: string, minRamGb: number): OllamaHelpModel => ({
  noteKey,
  pullName,
  libraryUrl: `https://ollama.com/library/${pullName}`,
  sizeLabel,
  minRamGb,
});

/** Sorted by the memory that they need. */
export const OLLAMA_HELP_MODELS: readonly OllamaHelpModel[] = [
  model('qwen3508b', 'qwen3.5:0.8b', '1.0 GB', 8),
  model('gemma4e2b', 'gemma4:e2b', '7.2 GB', 8),
  model('qwen354b', 'qwen3.5:4b', '3.4 GB', 16),
  model('qwen359b', 'qwen3.5:9b', '6.6 GB', 16),
  model('gemma412b', 'gemma4:12b', '7.6 GB', 24),
  model('qwen3627b', 'qwen3.6:27b', '17 GB', 32),
  model('gemma426b', 'gemma4:26b', '18 GB', 32),
  model('gemma431b', 'gemma4:31b', '20 GB', 48),
  model('qwen3635b', 'qwen3.6:35b', '24 GB', 48),
];
