export const enPlugins = {
  packs: {
    authorWorldbuilder: {
      name: 'Author & Worldbuilder',
      description: 'Description',
      manuscripts: {
        name: 'Name',
        description: 'Description',
      },
      worldbuilding: {
        name: 'Name',
        description: 'Description',
      },
      characters: {
        name: 'Name',
        description: 'Description',
      },
      authors: {
        name: 'Name',
        description: 'Description',
      },
      timeline: {
        name: 'Name',
        description: 'Description',
      },
      research: {
        name: 'Name',
        description: 'Description',
      },
      notes: {
        name: 'Name',
        description: 'Description',
      },
    },
    blog: {
      name: 'Blog',
      description: 'Description',
      manuscripts: {
        name: 'Name',
        description: 'Description',
      },
      notes: {
        name: 'Name',
        description: 'Description',
      },
    },
    newsletter: {
      name: 'Newsletter',
      description: 'Description',
      manuscripts: {
        name: 'Name',
        description: 'Description',
      },
      notes: {
        name: 'Name',
        description: 'Description',
      },
    },
    serialFiction: {
      name: 'Serial Fiction',
      description: 'Description',
      manuscripts: {
        name: 'Name',
        description: 'Description',
      },
      characters: {
        name: 'Name',
        description: 'Description',
      },
      timeline: {
        name: 'Name',
        description: 'Description',
      },
    },
  },
  standalone: {
    tags: {
      name: 'Tags',
      description: 'Description',
    },
    library: {
      name: 'Library',
      description: 'Description',
    },
    media: {
      name: 'Media',
      description: 'Description',
    },
    graph: {
      name: 'Graph View',
      description: 'Description',
    },
    writingStats: {
      name: 'Stats & Journey',
      description: 'Description',
    },
  },
  extensions: {
    styleAnalyzer: {
      name: 'Style Analyzer',
      description: 'Description',
    },
    localAi: {
      name: 'Local AI (Ollama)',
      description: 'Description',
    },
    entityLinks: {
      name: 'Entity Links',
      description: 'Description',
    },
    htmlExport: {
      name: 'HTML Export',
      description: 'Description',
    },
    pdfExport: {
      name: 'PDF Export',
      description: 'Description',
    },
    epubExport: {
      name: 'ePUB Export',
      description: 'Description',
    },
    aiAnalysis: {
      name: 'AI Manuscript Analysis',
      description: 'Description',
    },
    grammar: {
      name: 'Grammar & Clarity',
      description: 'Description',
    },
  },
  categories: {
    analysis: 'Analysis',
    ai: 'AI',
    organization: 'Organization',
    publish: 'Publish',
    editing: 'Editing',
  },
  features: {
    items: {
      name: 'Items',
      description: 'Description',
    },
    manuscripts: {
      name: 'Books',
      description: 'Description',
    },
    blogPosts: {
      name: 'Blog Posts',
      description: 'Description',
    },
    newsletters: {
      name: 'Newsletters',
      description: 'Description',
    },
    worldbuilding: {
      name: 'Locations',
      description: 'Description',
    },
    characters: {
      name: 'Characters',
      description: 'Description',
    },
    authors: {
      name: 'Authors',
      description: 'Description',
    },
    timeline: {
      name: 'Events',
      description: 'Description',
    },
    research: {
      name: 'Research',
      description: 'Description',
    },
    notes: {
      name: 'Notes',
      description: 'Description',
    },
  },
  notices: {
    characters: 'Enable Characters in Plugins to open linked characters.',
    locations: 'Enable Locations in Plugins to open linked places.',
    timeline: 'Enable Events in Plugins to open linked events.',
    graph: 'Enable Graph View in Plugins to visualize connections.',
  },
};
