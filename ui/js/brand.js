import { esc } from './dom.js';

export const LOGO_TILE = { small: 'img/logo-64.png', large: 'img/logo-128.png' };
export const LOGO_MARK = 'img/logo-mark-384.png';

/** Markup of the logo, `px` wide. */
export const logoImg = (px) =>
  `<img class="logo-img" src="${px <= 32 ? LOGO_TILE.small : LOGO_TILE.large}" width="${px}" height="${px}" draggable="false" alt="" />`;
export const logoTile = (px, extra = '') =>
  `<span class="logo ${esc(extra)}">${logoImg(px)}</span>`;
