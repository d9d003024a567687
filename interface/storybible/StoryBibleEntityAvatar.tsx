import { useState } from 'react';
import { useImageSource } from '../editor/images/useImageSource';
import { Avatar } from '../ui';

interface StoryBibleEntityAvatarProps {
  name: string;
  color: string;
  portraitMediaId: string | null;
  size?: number;
  className?: string;
}

/** The picture of a character, place or person, or the first letters of the name on its colour. */
export const StoryBibleEntityAvatar = (avatar: StoryBibleEntityAvatarProps) => (
  <Portrait key={avatar.portraitMediaId} {...avatar} />
);

function Portrait({ name, color, portraitMediaId, size, className }: StoryBibleEntityAvatarProps) {
  const [filePath, setFilePath] = useState('');
  const { source } = useImageSource({ filePath, mediaId: portraitMediaId }, setFilePath);
  const letters = name.split(' ').map((word) => [...word][0] ?? '');
  const initials = letters.join('').toLocaleUpperCase().slice(0, 2);
  return <Avatar initials={initials} src={source} color={color} size={size} className={className} />;
}
