/*
 * Draws a row of icon links from the shared list of social addresses. The logos are inline SVG
 * shapes wrapped by one factory, and a table from link id to icon joins them to the list.
 */
import type { ReactNode } from 'react';
import { APP_SOCIAL_LINKS } from '../../../shared/identity';
import { classes, tooltip } from '../../ui';
import styles from './AboutPage.module.css';

interface IconProperties {
  className?: string;
}

/** Creates a component for the logo of a website, e.g. Medium, in the colour of the surrounding text. */
const mark = (shapes: ReactNode) =>
  function Mark({ className }: IconProperties) {
    // The drawing is hidden from screen readers, so the link around it has to carry the name.
    return (
      <svg viewBox="0 0 24 24" fill="currentColor" aria-hidden="true" className={className}>
        {shapes}
      </svg>
    );
  };

const MediumIcon = mark(
  <>
    <ellipse cx="6.8" cy="12" rx="6.3" ry="6.4" />
    <ellipse cx="17" cy="12" rx="3.1" ry="6" />
    <ellipse cx="22.2" cy="12" rx="1.1" ry="5.4" />
  </>,
);
const XIcon = mark(
  <path d="M2.5 3h6.2l4.4 6 5.2-6h2.4l-6.5 7.5L21.5 21h-6.2l-4.8-6.5L4.9 21H2.5l7-8zm3.5 1.8 10.2 14.4h1.8L7.8 4.8z" />,
);
/**
 * With the evenodd rule the inner triangle becomes a hole in the rounded box, and the background
 * shows through it.
 */
const YouTubeIcon = mark(
  <path
    fillRule="evenodd"
    d="M5 4.8h14a4 4 0 0 1 4 4v6.4a4 4 0 0 1-4 4H5a4 4 0 0 1-4-4V8.8a4 4 0 0 1 4-4zm4.8 3.7v7l6-3.5z"
  />,
);
const LinkedInIcon = mark(
  <>
    <circle cx="5" cy="5" r="2.2" />
    <path d="M3.1 8.8h3.8V21H3.1zM9.3 8.8h3.6v1.7c.6-1.1 1.9-2 3.7-2 3.4 0 4.4 2.1 4.4 5.3V21h-3.8v-6.5c0-1.7-.5-2.7-1.9-2.7-1.5 0-2.2 1.1-2.2 2.8V21H9.3z" />
  </>,
);

/**
 * Needs a key for every id in APP_SOCIAL_LINKS, since the icon found here is rendered without a
 * check.
 */
const iconById = { medium: MediumIcon, x: XIcon, youtube: YouTubeIcon, linkedin: LinkedInIcon };

export function SocialIconLinks({
  className,
  iconClassName = styles.socialIcon,
}: {
  className?: string;
  iconClassName?: string;
}) {
  return (
    <div className={classes(styles.social, className)}>
      {APP_SOCIAL_LINKS.map(({ id, label, href }) => {
        const Icon = iconById[id];
        // The label follows the tooltip properties, so it wins if those also set aria-label.
        return (
          <a
            key={id}
            href={href}
            target="_blank"
            rel="nofollow noopener"
            {...tooltip(label)}
            aria-label={label}
          >
            <Icon className={iconClassName} />
          </a>
        );
      })}
    </div>
  );
}
