import { rememberedChoice } from '../../session/remembered';

export const CHARACTER_VIEWS = ['list', 'grid', 'portrait'] as const;
export type CharacterView = (typeof CHARACTER_VIEWS)[number];
export const characterView = rememberedChoice('lorewick.characters.view-mode', CHARACTER_VIEWS, 'grid');
