/*
 * Draws the product's mark as inline SVG on a fixed 100-unit grid that scales to the wanted size.
 * It is hidden from screen readers, so a name has to come from the text around it.
 */
import { useId } from 'react';

/** The product's mark, `size` pixels square. */
export function AppMark({ size = 24 }: { size?: number }) {
  // Gives each mark its own gradient id, as ids are shared across the page.
  const gradientId = useId();
  return (
    <svg width={size} height={size} viewBox="0 0 100 100" aria-hidden="true" focusable="false">
      <defs>
        <linearGradient id={gradientId} x1="0" y1="0" x2="1" y2="1">
          <stop offset="0" stopColor="#14897d" />
          <stop offset="1" stopColor="#0b544d" />
        </linearGradient>
      </defs>
      <rect width="100" height="100" rx="22" fill={`url(#${gradientId})`} />
      <g fill="none" stroke="#ffffff" strokeLinecap="round" strokeLinejoin="round">
        <path d="M16 42H32M12 54H30M18 66H34" strokeWidth="6" opacity="0.55" />
        <path d="M40 54 52 66 82 32" strokeWidth="10" />
      </g>
    </svg>
  );
}
