/** The records and links of the demonstration that the old sample book is turned into. */
import type { RelationRow } from './sampleUpgrade';

/** Old placeholder characters are deleted only from projects that have a character of this name. */
export const SAMPLE_PROTAGONIST = 'Rezuv Doduviza';

/** Old workspaces came with characters of these names, before the sample book had a cast. */
export const PLACEHOLDER_NAMES = ['john', 'maria', 'new character', 'unnamed character'];

export const PREMISE =
  `In a dimmed world of ash and water, courier ${SAMPLE_PROTAGONIST} and road medic Ilka Marsh search for ` +
  'the glass orchard where the last seeds grow.';

export const SYNOPSIS = [
  `Twenty-five years after the Dimming, ${SAMPLE_PROTAGONIST} carries letters between towns that no longer ` +
    'answer. In a storm she shares a pump house with Ilka Marsh, a medic who has lost her own town and most of ' +
    'her music.',
  'An old map sends them along the broken highways towards the drowned city of Ashenfall, and past it to an ' +
    'orchard said to grow under glass. Something sings in the flooded streets, and somebody on the roofs keeps ' +
    'count of everyone who listens.',
  'Act one joins two strangers who would rather travel alone. Act two takes them through the city, between the ' +
    'scavengers of the yards and the voices in the tide. In act three they reach the glass, and learn who has ' +
    'been tending it, and for whom.',
];

/** The chapters that get goals and links. Each is found by a word in its title, else by its position in the book. */
export const CHAPTER_SLOTS = {
  firstChapter: { fragments: ['storm'], wordGoal: 3500, sceneType: 'scene' },
  secondChapter: { fragments: ['ashenfall', 'road'], wordGoal: 4000, sceneType: 'transition' },
  thirdChapter: { fragments: ['drowned', 'city'], wordGoal: 4500, sceneType: 'exposition' },
} as const;

export const CAST = {
  protagonist: {
    role: 'protagonist',
    placeholder: 'john',
    color: '#a78bfa',
    name: SAMPLE_PROTAGONIST,
    description: 'A courier who delivers letters to towns that have fallen silent.',
    biography:
      'Rezuv grew up in Hollowmere and was on the road the night it stopped answering. She has carried its last ' +
      'mailbag ever since. Nobody has told her that the letters are out of date.',
    personality: 'Stubborn, dry, exact, loyal, afraid of empty rooms',
    appearance: 'Tall and wind-burnt, grey eyes, cropped dark hair, a patched oilskin and one mended boot',
    tags: 'courier,hollowmere,viewpoint',
  },
  companion: {
    role: 'love_interest',
    placeholder: 'maria',
    color: '#22d3ee',
    name: 'Ilka Marsh',
    description: 'A road medic who once studied music and still counts in bars.',
    biography:
      'Ilka was a student of the cello when Candlewick burned. She learned medicine from a dead man’s notebooks ' +
      'and practises it for food. She hums while she stitches, and stops when anybody listens.',
    personality: 'Warm, quick, superstitious, generous, slow to forgive herself',
    appearance:
      'Small and freckled, copper braid, burn scars on both wrists, a satchel that smells of cloves',
    tags: 'medic,music,candlewick',
  },
  scout: {
    role: 'supporting',
    placeholder: 'new character',
    color: '#fbbf24',
    name: 'Perrin Vane',
    description: 'A scout who knows every dry roof of the drowned city.',
    biography:
      'Perrin was born on the upper floors of Ashenfall and has never slept at street level. He sells safe routes ' +
      'by the hour. Lately he has been giving some away, and will not say why.',
    personality: 'Watchful, vain, playful, honest about prices only',
    appearance:
      'Thin as a mast, sunburnt nose, rope-scarred palms, a yellow scarf that can be seen for miles',
    tags: 'scout,ashenfall,rooftops',
  },
  warlord: {
    role: 'antagonist',
    placeholder: null,
    color: '#f87171',
    name: 'Odran Skell',
    description: 'Leader of the scavengers who strip the city for its metal.',
    biography:
      'Odran kept the books of a salvage firm before the Dimming, and keeps them still. Every rescued child in ' +
      'the Scrapyards owes him a sum. He never raises his voice, and never cancels a debt.',
    personality: 'Patient, courteous, thrifty, merciless about promises',
    appearance: 'Broad and neat, silver beard, clean cuffs, a ledger on a chain where others carry a knife',
    tags: 'scavengers,scrapyards,debt',
  },
  refugee: {
    role: 'supporting',
    placeholder: null,
    color: '#fb923c',
    name: 'Nessa Pell',
    description: 'A mother on the highway with two children and one blanket.',
    biography:
      'Nessa left Tallow Bridge when the price of water passed the price of bread. She walks by night because her ' +
      'son is afraid of the sky. She remembers everybody who ever shared a fire with her.',
    personality: 'Practical, proud, gentle, quick to bargain',
    appearance:
      'Hollow cheeks, strong hands, a faded blue coat with children’s drawings sewn into the lining',
    tags: 'refugee,highway,family',
  },
  mentor: {
    role: 'mentor',
    placeholder: null,
    color: '#86efac',
    name: 'Corvin Ashgrove',
    description: 'Keeper of the greenhouse records and of the legend around them.',
    biography:
      'Corvin copied the planting lists of the orchard for forty years and saw it only once. He teaches the legend ' +
      'to anyone who can keep quiet. What he leaves out of it fills a second notebook.',
    personality: 'Kind, evasive, learned, fond of unfinished sentences',
    appearance:
      'Bent and bright-eyed, ink on his cuffs, spectacles mended with wire and a single green thread',
    tags: 'archivist,orchard,legend',
  },
  sirenFigure: {
    role: 'antagonist',
    placeholder: null,
    color: '#67e8f9',
    name: 'The Tide Mother',
    description: 'The voice that leads the singers in the flooded streets.',
    biography:
      'Nobody has seen her above the water and come back with the same story. The singers call her mother and bring ' +
      'her the names of the drowned. She gives each name back as a song.',
    personality: 'Serene, hungry, curious, tender towards the lost',
    appearance: 'A pale shape under the surface, long hair like weed, eyes that keep the light of lamps',
    tags: 'siren,tide,ashenfall',
  },
} as const;

/** Each parent is listed before its children, which need its id. */
export const LOCATIONS = {
  wasteland: {
    type: 'region',
    parent: null,
    color: '#94a3b8',
    name: 'The Ashen Reach',
    description:
      'Grey country between the dead towns, crossed by highways on stilts. Nothing taller than thistle grows here.',
    tags: 'wasteland,highways,ash',
  },
  protagonistTown: {
    type: 'city',
    parent: 'wasteland',
    color: '#cbd5e1',
    name: 'Hollowmere',
    description: 'A lake town whose lamps went out in one night. The tables are still laid for supper.',
    tags: 'silent,lake',
  },
  companionTown: {
    type: 'city',
    parent: 'wasteland',
    color: '#cbd5e1',
    name: 'Candlewick',
    description: 'Once known for its concert hall, now for the black square where it stood.',
    tags: 'burned,music',
  },
  drownedCity: {
    type: 'city',
    parent: 'wasteland',
    color: '#38bdf8',
    name: 'Ashenfall',
    description: 'A city up to its third floor in salt water. Its people live on roofs and count the tides.',
    tags: 'drowned,tides,rooftops',
  },
  twinTowers: {
    type: 'landmark',
    parent: 'drownedCity',
    color: '#7dd3fc',
    name: 'The Twin Lanterns',
    description: 'Two towers with fires on their roofs. Travellers steer between them to miss the wrecks.',
    tags: 'beacon,harbour',
  },
  leaningTower: {
    type: 'landmark',
    parent: 'drownedCity',
    color: '#f87171',
    name: 'The Leaning Clerk',
    description: 'An office tower that bows a little lower every winter. Nobody sleeps on its western side.',
    tags: 'danger,lookout',
  },
  scrapyards: {
    type: 'region',
    parent: 'drownedCity',
    color: '#a8a29e',
    name: 'The Scrapyards',
    description: 'Barges and cranes lashed together where the railway ends. Everything here has a price tag.',
    tags: 'scavengers,metal',
  },
  tradeSettlement: {
    type: 'city',
    parent: 'wasteland',
    color: '#86efac',
    name: 'Tallow Bridge',
    description: 'A market on a bridge that no longer joins anything. Water is sold by the cup.',
    tags: 'market,water,bridge',
  },
  orchard: {
    type: 'landmark',
    parent: 'wasteland',
    color: '#4ade80',
    name: 'The Glass Orchard',
    description: 'Forty rows of fruit trees under one unbroken roof. Whoever built it meant it to be found.',
    tags: 'orchard,glass,seeds',
  },
  stormShelter: {
    type: 'building',
    parent: 'wasteland',
    color: '#e2e8f0',
    name: 'Pump House Nine',
    description: 'A brick shelter beside the highway with a dry floor, one door and a stove that smokes.',
    tags: 'shelter,storm',
  },
} as const;

export const EVENTS = {
  collapse: {
    date: 'Year 0',
    title: 'The Dimming',
    description:
      'Ash closes the sky within a week. The harvest fails, and the power stations follow it by autumn.',
  },
  companionTownBurns: {
    date: 'Year 3',
    title: 'Candlewick burns',
    description: 'A kitchen fire reaches the concert hall. Ilka carries out a cello case and finds it empty.',
  },
  protagonistTownFallsSilent: {
    date: 'Year 7',
    title: 'Hollowmere falls silent',
    description: 'Rezuv returns with the mail to lit streets and open doors. Nobody is home, anywhere.',
  },
  stormMeeting: {
    date: 'Year 25 · Autumn',
    title: 'Strangers in the storm',
    description: 'Rezuv and Ilka bar the same door against the wind. By morning they share a map.',
  },
  refugeeCrossing: {
    date: 'Year 25 · Three weeks later',
    title: 'Crossing with Nessa',
    description: 'A broken span of highway must be crossed at night. Nessa goes first, with both children.',
  },
  approach: {
    date: 'Year 25 · Late autumn',
    title: 'Ashenfall in sight',
    description: 'Two fires stand over the water at dusk. Ilka hears singing and says nothing about it.',
  },
  tideHunt: {
    date: 'Year 25 · Same week',
    title: 'The tide hunt',
    description: 'The water rises two hours early, and the singers come with it. One boat is lost.',
  },
  scoutObserves: {
    date: 'Year 25 · Days later',
    title: 'Perrin keeps watch',
    description:
      'From the Leaning Clerk, Perrin follows two strangers through his glass and does not report them.',
  },
} as const;

interface SampleDocument {
  type: 'note' | 'research' | 'article';
  title: string;
  /** Notes may have list items instead of paragraphs. */
  items?: string[];
  paragraphs?: string[];
  sourceUrl?: string;
}

export const DOCUMENTS = {
  actOutline: {
    type: 'note',
    title: 'Outline of the three acts',
    items: [
      'Act one: the storm, the map, and a promise that neither woman believes.',
      'Act two, first half: the highway, Nessa, and the first sight of Ashenfall.',
      'Act two, second half: the tide hunt, the Scrapyards, and a debt in Ilka’s own name.',
      'Act three: the orchard, its keeper, and the choice of what to plant.',
    ],
  },
  voiceRules: {
    type: 'note',
    title: 'Rules for Rezuv’s voice',
    paragraphs: [
      'Rezuv notices distances, weights and weather before she notices faces.',
      'She will never explain a joke. Her longest sentences come when she is frightened, her shortest when she lies.',
      'No comparisons with machines: she grew up after they had all stopped.',
    ],
  },
  factionBiology: {
    type: 'note',
    title: 'How the tide singers live',
    items: [
      'They breathe air, but slowly: one breath lasts a whole song.',
      'Lamps hurt them; firelight does not, or not enough.',
      'They follow the rising tide and never cross dry stone.',
      'Each carries one name that was not its own.',
    ],
  },
  orchardLegend: {
    type: 'note',
    title: 'The legend of the orchard',
    paragraphs: [
      'A glazier and a gardener built one roof over everything they could not bear to lose.',
      'He made the panes, she chose the trees, and they quarrelled over the door.',
      'Corvin always ends there. The second notebook says that the door opens only from the inside.',
    ],
  },
  chapterFourBeats: {
    type: 'note',
    title: 'Chapter four, beat by beat',
    items: [
      'The barge gate: Odran greets them by name.',
      'He offers them a bed, a hot meal and a contract.',
      'Ilka signs before Rezuv has read the second page.',
      'Perrin sees it from the crane, and looks away.',
      'At night Rezuv finds her own mailbag in the ledger.',
    ],
  },
  highwaysResearch: {
    type: 'research',
    title: 'Highways that stand on stilts',
    sourceUrl: 'https://en.wikipedia.org/wiki/Elevated_highway',
    paragraphs: [
      'Elevated roads fail at their joints first, where water reaches the steel.',
      'A span may look whole and carry only walkers. For the crossing, let the road ring hollow before it gives.',
    ],
  },
  sirensResearch: {
    type: 'research',
    title: 'Sirens before they had tails',
    sourceUrl: 'https://en.wikipedia.org/wiki/Siren_(mythology)',
    paragraphs: [
      'The very oldest sirens were birds with human faces, not fish.',
      'They promised knowledge rather than love, which suits the Tide Mother and her names.',
    ],
  },
  seedVaultResearch: {
    type: 'research',
    title: 'What a seed vault keeps',
    sourceUrl: 'https://en.wikipedia.org/wiki/Seed_bank',
    paragraphs: [
      'Seeds sleep longest when dry and cold, yet each must be woken and grown again before it forgets how.',
    ],
  },
  genreEssay: {
    type: 'article',
    title: 'Why I write hopeful ruins',
    paragraphs: [
      'Readers sometimes ask why anyone would spend three years in a ruined world. My answer is that ruins are ' +
        'honest: they show what people thought worth building.',
      'The Glass Orchard begins after the worst has happened. Nobody can prevent it any more, and so every kindness in ' +
        'the book is a choice and never a strategy.',
      'I keep one rule pinned above my desk. For each thing the world has lost, a chapter must show one thing that somebody ' +
        'is quietly mending.',
    ],
  },
  atmosphereEssay: {
    type: 'article',
    title: 'Writing a storm from indoors',
    paragraphs: [
      'The first chapter is mostly weather, and almost none of it is described.',
      'A storm on the page is a door that will not stay shut, a stove that smokes, and two people who must agree ' +
        'about both.',
      'Whenever a sentence wanted to describe the wind, I asked what the wind had just moved. That answer went into ' +
        'the chapter, and the wind stayed outside.',
    ],
  },
  titleEssay: {
    type: 'article',
    title: 'Where the glass orchard came from',
    paragraphs: [
      'The title is older than the story. I wrote it on a train ticket after passing a greenhouse at night, lit from ' +
        'within and empty.',
      'For a long time I thought that the trees were made of glass. It took two drafts to see that the roof was the ' +
        'point: something clear, breakable and patiently repaired.',
      'If you are stuck for a title, look at what your characters protect. It has often been standing there since ' +
        'the first page.',
    ],
  },
} as const satisfies Record<string, SampleDocument>;

/** The links listed under a chapter are only created if the book has that chapter. */
export const LINKS: Record<keyof typeof CHAPTER_SLOTS | 'always', RelationRow[]> = {
  firstChapter: [
    ['firstChapter', 'protagonist', 'appears_in', 'POV'],
    ['firstChapter', 'companion', 'appears_in', 'Introduced'],
    ['firstChapter', 'stormShelter', 'appears_in'],
    ['firstChapter', 'stormMeeting', 'about'],
    ['protagonist', 'protagonistTown', 'part_of', 'Origin'],
    ['companion', 'companionTown', 'part_of', 'Origin'],
  ],
  secondChapter: [
    ['secondChapter', 'protagonist', 'appears_in', 'POV'],
    ['secondChapter', 'companion', 'appears_in'],
    ['secondChapter', 'refugee', 'appears_in'],
    ['secondChapter', 'twinTowers', 'appears_in'],
    ['secondChapter', 'leaningTower', 'appears_in'],
    ['secondChapter', 'drownedCity', 'appears_in'],
    ['secondChapter', 'tradeSettlement', 'references'],
    ['secondChapter', 'refugeeCrossing', 'about'],
    ['secondChapter', 'approach', 'about'],
  ],
  thirdChapter: [
    ['thirdChapter', 'protagonist', 'appears_in', 'POV'],
    ['thirdChapter', 'companion', 'appears_in'],
    ['thirdChapter', 'scout', 'appears_in', 'First sighting'],
    ['thirdChapter', 'sirenFigure', 'references'],
    ['thirdChapter', 'warlord', 'references'],
    ['thirdChapter', 'drownedCity', 'appears_in'],
    ['thirdChapter', 'scrapyards', 'appears_in'],
    ['thirdChapter', 'tideHunt', 'about'],
    ['thirdChapter', 'scoutObserves', 'about'],
  ],
  always: [
    ['book', 'orchard', 'about', 'Endgame'],
    ['book', 'protagonist', 'about', 'Protagonist'],
    ['book', 'companion', 'about', 'Deuteragonist'],
    ['book', 'actOutline', 'references', 'Outline'],
    ['mentor', 'orchard', 'related', 'Keeper'],
    ['warlord', 'scrapyards', 'part_of', 'Territory'],
    ['sirenFigure', 'drownedCity', 'part_of'],
    ['scout', 'drownedCity', 'related', 'Scout'],
    ['companionTownBurns', 'companion', 'about'],
    ['protagonistTownFallsSilent', 'protagonist', 'about'],
    ['stormMeeting', 'protagonist', 'about'],
    ['stormMeeting', 'companion', 'about'],
    ['refugeeCrossing', 'refugee', 'about'],
    ['scoutObserves', 'scout', 'about'],
    ['voiceRules', 'protagonist', 'about'],
    ['factionBiology', 'sirenFigure', 'about'],
    ['orchardLegend', 'orchard', 'about'],
    ['orchardLegend', 'mentor', 'references'],
    ['chapterFourBeats', 'warlord', 'about'],
    ['chapterFourBeats', 'scout', 'about'],
    ['chapterFourBeats', 'scrapyards', 'appears_in'],
    ['highwaysResearch', 'chapterFourBeats', 'references'],
    ['sirensResearch', 'factionBiology', 'references'],
    ['seedVaultResearch', 'orchardLegend', 'references'],
    ['genreEssay', 'book', 'about', 'Craft essay'],
    ['atmosphereEssay', 'firstChapter', 'about', 'Craft essay'],
    ['titleEssay', 'orchard', 'about', 'Craft essay'],
  ],
};
