// The icons of a pictogram: paths in a square of 24, and from where to where each reaches across it.
import { num } from '../../draw/markup.js';

const star = Array.from({ length: 10 }, (_, i) => {
  const r = i % 2 ? 4.6 : 11.2;
  const a = ((i * 36 - 90) * Math.PI) / 180;
  return `${num(12 + r * Math.cos(a))} ${num(12.9 + r * Math.sin(a))}`;
});

export const ICONS = {
  person: {
    label: 'Person',
    from: 5,
    to: 19,
    path: 'M12 1.5a4.5 4.5 0 1 1 0 9a4.5 4.5 0 1 1 0 -9zM12 12c4.2 0 7 2.7 7 6.6v2.4a1.5 1.5 0 0 1 -1.5 1.5h-11a1.5 1.5 0 0 1 -1.5 -1.5v-2.4c0 -3.9 2.8 -6.6 7 -6.6z',
  },
  dot: { label: 'Dot', from: 2, to: 22, path: 'M12 2a10 10 0 1 1 0 20a10 10 0 1 1 0 -20z' },
  star: { label: 'Star', from: 1.35, to: 22.65, path: `M${star.join('L')}z` },
  square: {
    label: 'Square',
    from: 2.5,
    to: 21.5,
    path: 'M6.5 2.5h11a4 4 0 0 1 4 4v11a4 4 0 0 1 -4 4h-11a4 4 0 0 1 -4 -4v-11a4 4 0 0 1 4 -4z',
  },
};

export const ICON_CHOICES = Object.entries(ICONS).map(([value, { label }]) => ({ value, label }));
