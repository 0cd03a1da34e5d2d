// The colours of the light leak. deep: the dark parts, far from the light; peak: the full frame that
// hides the cut; peak2: a second colour of that frame, beside the first one when `split`.

const palette = (id, label, deep, mid, peak, peak2 = null, split = false) => {
  return { id, label, deep, mid, peak, peak2, split };
};

export const LIGHT_PALETTES = [
  palette('violet-amber', 'Violet and amber', '#7A3A78', '#E08A3C', '#F2C2D0', '#F6D3B2'),
  palette('cream', 'Cream', '#7A4424', '#EDA45E', '#FAE3BE'),
  palette('coral-cream', 'Coral and cream', '#5C2A7C', '#E58FC0', '#F08C88', '#FAE3BE', true),
  palette('honey', 'Honey', '#5A2A70', '#D98F40', '#FCD98A', '#E39A4C', true),
  palette('sun', 'Warm sun', '#A8483A', '#FFB866', '#FDFCFA'),
  palette('rose', 'Red and magenta', '#C04A28', '#FC6A8A', '#FFFAEE'),
  palette('old-film', 'Old film', '#8E4A3A', '#F1D3AC', '#FBFADA'),
  palette('white', 'White', '#6A6258', '#CFCDCE', '#FAFAFA'),
  palette('violet', 'Violet', '#55287A', '#B870C8', '#FCF5FC'),
  palette('mint', 'Mint', '#527048', '#A8EFC0', '#EEFCF7'),
  palette('ice', 'Ice blue', '#4E3C70', '#A0D8E8', '#ECFAFC'),
  palette('pale-green', 'Pale green', '#5E6252', '#D4D8C6', '#FCFDFB'),
];

/** An unknown palette is cream. */
export const lightPalette = (id) =>
  LIGHT_PALETTES.find((one) => one.id === id) ?? LIGHT_PALETTES.find((one) => one.id === 'cream');

export const lightPeak = (id) => lightPalette(id).peak;
