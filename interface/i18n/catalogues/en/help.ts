export const enHelp = {
  eyebrow: 'Eyebrow',
  title: 'Help & support',
  subtitle: 'Subtitle',
  reportTitle: 'Report a problem',
  reportDescription: 'Report description',
  reportButton: 'Contact Tavin',
  resourcesTitle: 'Resources title',
  resourcesDescription: 'Resources description',
  installGuide: 'Installation guide',
  downloadsPage: 'Downloads page',
  ollamaDownloadLink: 'Ollama download link',
  settingsHint: 'Settings hint',
  backupHint: 'Backup hint',
  guideTitle: 'Feature guide',
  guideDescription: 'A quick map of the main tools in the current version of The Lorewick.',
  guide: {
    writing: {
      title: 'Title',
      body: 'Body',
    },
    exporting: {
      title: 'Title',
      body: 'Body',
    },
    storyBible: {
      title: 'Title',
      body: 'Body',
    },
    graphView: {
      title: 'Title',
      body: 'Body',
    },
    aiAssistant: {
      title: 'Title',
      body: 'Body',
    },
    statsJourney: {
      title: 'Title',
      body: 'Body',
    },
    plugins: {
      title: 'Title',
      body: 'Body',
    },
    workspaces: {
      title: 'Title',
      body: 'Body',
    },
    updates: {
      title: 'Title',
      body: 'Body',
    },
  },
  ollama: {
    title: 'Title',
    description: 'Description',
    whatIsTitle: 'What is title',
    whatIsBody: 'What is body',
    ramTitle: 'Ram title',
    ramBody: 'Ram body',
    stepsTitle: 'Steps title',
    modelsTitle: 'Models title',
    modelsDescription: 'Models description',
    modelsRamColumn: 'Min. RAM',
    modelsSizeColumn: 'Download',
    modelsNameColumn: 'Model',
    modelsCommandColumn: 'Install command',
    modelsNoteColumn: 'Good for',
    copyHint: 'Copy hint',
    appleTipTitle: 'Apple tip title',
    appleTipBody: 'Apple tip body',
    troubleshootTitle: 'Troubleshoot title',
    troubleshootBody: 'Troubleshoot body',
    steps: {
      download: {
        title: 'Title',
        body: 'Body',
      },
      install: {
        title: 'Title',
        body: 'Body',
      },
      pullModel: {
        title: 'Title',
        body: 'Body',
      },
      keepRunning: {
        title: 'Title',
        body: 'Body',
      },
      enablePlugin: {
        title: 'Title',
        body: 'Body',
      },
      connectLorewick: {
        title: 'Title',
        body: 'Body',
      },
      test: {
        title: 'Title',
        body: 'Body',
      },
    },
    modelNotes: {
      qwen3508b: 'Qwen3508b',
      gemma4e2b: 'Gemma4e2b',
      qwen354b: 'Qwen354b',
      qwen359b: 'Qwen359b',
      gemma412b: 'Gemma412b',
      qwen3627b: 'Qwen3627b',
      gemma426b: 'Gemma426b',
      gemma431b: 'Gemma431b',
      qwen3635b: 'Qwen3635b',
    },
  },
  legal: {
    title: 'Title',
    description: 'Description',
    privacyTitle: 'Privacy',
    termsTitle: 'Terms of use',
    privacyIntro:
      '{appName} is local-first. Your writing stays on your device unless you choose to connect optional online services.',
    termsIntro: 'By using {appName}, you agree to the terms below. {copyright}',
  },
  faq: {
    updateDelete: {
      question: 'Question',
      answer: 'Answer',
    },
    moveComputer: {
      question: 'Question',
      answer: 'Answer',
    },
    upload: {
      question: 'Question',
      answer: 'Answer',
    },
    aiContext: {
      question: 'Question',
      answer: 'Answer',
    },
    storyMemory: {
      question: 'Question',
      answer: 'Answer',
    },
    exports: {
      question: 'Question',
      answer: 'Answer',
    },
    whereStored: {
      question: 'Question',
      answer: 'Answer',
    },
    backups: {
      question: 'Question',
      answer: 'Answer',
    },
    workspaces: {
      question: 'Question',
      answer: 'Answer',
    },
    bookStatus: {
      question: 'Question',
      answer: 'Answer',
    },
    plugins: {
      question: 'Question',
      answer: 'Answer',
    },
  },
};
