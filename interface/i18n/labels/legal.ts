/*
 * Builds the sections of the legal terms by sending the keys of a fixed table through the
 * translator; the result holds finished texts, so another language needs a new call.
 */
import type { Translator } from '../translate';

interface TermsSection {
  id: string;
  title: string;
  paragraphs: string[];
}

/**
 * Each row holds an id, the section's name within the text keys and its paragraph keys:
 * 'your-content' reads `legalContent.terms.yourContent.title`, then `.p1` and `.p2`. Rows appear
 * in this order.
 */
const SECTIONS = [
  ['license-grant', 'licenseGrant', ['p1']],
  ['your-content', 'yourContent', ['p1', 'p2']],
  ['updates', 'updates', ['p1', 'p2']],
  ['restrictions', 'restrictions', ['p1', 'p2']],
  ['disclaimer', 'disclaimer', ['p1', 'p2']],
  ['governing', 'governing', ['p1', 'p2']],
] as const;

export const getLocalizedTermsSections = (t: Translator): TermsSection[] =>
  SECTIONS.map(([id, name, paragraphs]) => ({
    id,
    title: t(`legalContent.terms.${name}.title`),
    paragraphs: paragraphs.map((paragraph) => t(`legalContent.terms.${name}.${paragraph}`)),
  }));
