/*
 * Holds the catalogue of book sections and builds the title and first content of a new section
 * from it. Both getters look up the kind in the one list and have a fallback, so a kind that isn't
 * listed still gets a text. For Greek, the content comes from a second table that covers some of
 * the kinds, and the others use the list. Year and author are filled in last, so both languages
 * share the same placeholders. bookMatter.ts reads the list too, so an entry here also affects how
 * a section is printed.
 */
import type { AppLocale } from '../locales';
import type { SectionKind } from '../records';

/**
 * A new back matter kind needs more than an entry in the list: `BACK_MATTER_KINDS` in
 * bookMatter.ts names those kinds separately. With `frontMatter` false and no place there, a
 * section counts as body, as 'custom' does.
 */
export interface BookSectionDefinition {
  kind: SectionKind;
  label: string;
  defaultTitle: string;
  /** Whether the section comes before the first chapter. */
  frontMatter: boolean;
  /** "{{year}}" and "{{author}}" are replaced when a section is created. */
  defaultContent: string;
}

/** All kinds of sections, in the order in which menus list them. */
export const bookSectionDefinitions: readonly BookSectionDefinition[] = [
  {
    kind: 'title_page',
    label: 'Title Page',
    defaultTitle: 'Title Page',
    frontMatter: true,
    defaultContent: '<p></p>',
  },
  { kind: 'blurb', label: 'Blurb', defaultTitle: 'Blurb', frontMatter: true, defaultContent: '<p></p>' },
  {
    kind: 'copyright',
    label: 'Copyright',
    defaultTitle: 'Copyright',
    frontMatter: true,
    defaultContent:
      '<p>Copyright © {{year}} {{author}}</p><p>All rights reserved. No part of this book may be reproduced without written permission from the author.</p>',
  },
  {
    kind: 'copyright_simple',
    label: 'Simple Copyright',
    defaultTitle: 'Copyright',
    frontMatter: true,
    defaultContent: '<p>Copyright © {{year}} {{author}}</p><p>All rights reserved.</p>',
  },
  {
    kind: 'copyright_fiction',
    label: 'General Fiction Copyright',
    defaultTitle: 'Copyright',
    frontMatter: true,
    defaultContent:
      '<p>Copyright © {{year}} {{author}}</p><p>All rights reserved. This is a work of fiction. Names, characters, places, and incidents either are the product of the author’s imagination or are used fictitiously. Any resemblance to actual persons, living or dead, events, or locales is entirely coincidental.</p><p>No part of this publication may be reproduced, distributed, or transmitted in any form without prior written permission from the author.</p>',
  },
  {
    kind: 'copyright_nonfiction',
    label: 'General Nonfiction Copyright',
    defaultTitle: 'Copyright',
    frontMatter: true,
    defaultContent:
      '<p>Copyright © {{year}} {{author}}</p><p>All rights reserved. No part of this publication may be reproduced, stored in a retrieval system, or transmitted in any form without prior written permission from the author, except for brief quotations in reviews or articles.</p>',
  },
  {
    kind: 'copyright_public_domain',
    label: 'Public Domain Copyright',
    defaultTitle: 'Copyright',
    frontMatter: true,
    defaultContent:
      '<p>This work is in the public domain. You may copy, distribute, and adapt it for any purpose without restriction.</p>',
  },
  {
    kind: 'copyright_ai_human',
    label: 'AI/Human Written Copyright',
    defaultTitle: 'Copyright',
    frontMatter: true,
    defaultContent:
      '<p>Copyright © {{year}} {{author}}</p><p>All rights reserved. Portions of this work were created with assistance from artificial intelligence tools under the direction and editorial control of the author.</p>',
  },
  {
    kind: 'dedication',
    label: 'Dedication',
    defaultTitle: 'Dedication',
    frontMatter: true,
    defaultContent: '<p>For …</p>',
  },
  {
    kind: 'epigraph',
    label: 'Epigraph',
    defaultTitle: 'Epigraph',
    frontMatter: true,
    defaultContent: '<p><em>…</em></p>',
  },
  {
    kind: 'foreword',
    label: 'Foreword',
    defaultTitle: 'Foreword',
    frontMatter: true,
    defaultContent: '<p></p>',
  },
  {
    kind: 'preface',
    label: 'Preface',
    defaultTitle: 'Preface',
    frontMatter: true,
    defaultContent: '<p></p>',
  },
  {
    kind: 'introduction',
    label: 'Introduction',
    defaultTitle: 'Introduction',
    frontMatter: true,
    defaultContent: '<p></p>',
  },
  {
    kind: 'prologue',
    label: 'Prologue',
    defaultTitle: 'Prologue',
    frontMatter: true,
    defaultContent: '<p></p>',
  },
  {
    kind: 'epilogue',
    label: 'Epilogue',
    defaultTitle: 'Epilogue',
    frontMatter: false,
    defaultContent: '<p></p>',
  },
  {
    kind: 'afterword',
    label: 'Afterword',
    defaultTitle: 'Afterword',
    frontMatter: false,
    defaultContent: '<p></p>',
  },
  {
    kind: 'acknowledgements',
    label: 'Acknowledgements',
    defaultTitle: 'Acknowledgements',
    frontMatter: false,
    defaultContent: '<p></p>',
  },
  {
    kind: 'about_author',
    label: 'About the Author',
    defaultTitle: 'About the Author',
    frontMatter: false,
    defaultContent: '<p></p>',
  },
  {
    kind: 'also_by',
    label: 'Also By',
    defaultTitle: 'Also By',
    frontMatter: false,
    defaultContent: '<p></p>',
  },
  {
    kind: 'full_page_image',
    label: 'Full Page Image',
    defaultTitle: 'Full Page Image',
    frontMatter: true,
    defaultContent: '<p></p>',
  },
  {
    kind: 'custom',
    label: 'Custom Section',
    defaultTitle: 'New Section',
    frontMatter: false,
    defaultContent: '<p></p>',
  },
];

/**
 * Takes any string, not just a `SectionKind`, and gives undefined for an unlisted one, so a caller
 * needs its own fallback.
 */
const definitionOf = (kind: string) => bookSectionDefinitions.find((definition) => definition.kind === kind);

export const getBookSectionDefaultTitle = (kind: string) => definitionOf(kind)?.defaultTitle ?? 'Section';

const GREEK_COPYRIGHT = '<p>Copyright © {{year}} {{author}}</p><p>Με επιφύλαξη παντός δικαιώματος.';
/**
 * The end of a clause, without punctuation: the texts below add a full stop or, before an
 * exception, a comma.
 */
const GREEK_PERMISSION = 'χωρίς προηγούμενη γραπτή άδεια του δημιουργού';

/** Greek translations of `defaultContent`, by section kind. */
const greekContents: Partial<Record<string, string>> = {
  copyright: `${GREEK_COPYRIGHT} Απαγορεύεται η αναπαραγωγή μέρους ή του συνόλου του βιβλίου ${GREEK_PERMISSION}.</p>`,
  copyright_simple: `${GREEK_COPYRIGHT}</p>`,
  copyright_fiction: `${GREEK_COPYRIGHT} Το βιβλίο αυτό είναι έργο μυθοπλασίας. Ονόματα, πρόσωπα, τόποι και περιστατικά είναι προϊόντα της φαντασίας του δημιουργού ή χρησιμοποιούνται μυθοπλαστικά. Κάθε ομοιότητα με πραγματικά πρόσωπα, εν ζωή ή μη, γεγονότα ή τόπους είναι εντελώς συμπτωματική.</p><p>Απαγορεύεται η αναπαραγωγή, η διανομή ή η μετάδοση μέρους του βιβλίου με οποιαδήποτε μορφή και με οποιοδήποτε μέσο ${GREEK_PERMISSION}.</p>`,
  copyright_nonfiction: `${GREEK_COPYRIGHT} Απαγορεύεται η αναπαραγωγή, η αποθήκευση σε σύστημα ανάκτησης ή η μετάδοση μέρους του βιβλίου με οποιαδήποτε μορφή και με οποιοδήποτε μέσο ${GREEK_PERMISSION}, με εξαίρεση σύντομα παραθέματα σε κριτικές ή άρθρα.</p>`,
  copyright_public_domain:
    '<p>Το έργο αυτό αποτελεί κοινό κτήμα. Μπορείτε να το αντιγράψετε, να το διανείμετε και να το διασκευάσετε για οποιονδήποτε σκοπό, χωρίς περιορισμό.</p>',
  copyright_ai_human: `${GREEK_COPYRIGHT} Μέρη του έργου δημιουργήθηκαν με τη βοήθεια εργαλείων τεχνητής νοημοσύνης, υπό την καθοδήγηση και την επιμέλεια του δημιουργού.</p>`,
  dedication: '<p>Για …</p>',
};

/**
 * `authorName` becomes 'Author' only if it is left out or undefined; an empty string stays empty.
 */
export function getBookSectionDefaultContent(
  kind: string,
  authorName = 'Author',
  locale: AppLocale = 'en',
): string {
  // Local time, read at each call: the text gets the year of that moment and keeps it.
  const year = String(new Date().getFullYear());
  // With 'el', 'dedication' gets its Greek text, but 'epigraph' has none and gets the content from
  // the list. The name is passed as a function because `replaceAll` gives '$' sequences in a
  // replacement string a special meaning: '$&' in a name would put '{{author}}' back. The year
  // goes in first, so '{{year}}' within a name stays as written.
  return ((locale === 'el' && greekContents[kind]) || (definitionOf(kind)?.defaultContent ?? '<p></p>'))
    .replaceAll('{{year}}', year)
    .replaceAll('{{author}}', () => authorName);
}
