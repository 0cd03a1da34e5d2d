// What the words of a caption are like: which ones lean on their neighbour, which one is the big
// word, and what it costs to part two of them. English and Indonesian.

const list = (words) => new Set(words.trim().split(/\s+/));

/** Small words that are never the big word of a caption by themselves. */
export const FUNCTION_WORDS = list(`
  a an the and or but so if then than of in on at to for from with by about as into out up
  is are was were be been am do does did have has had will would can could should
  i you he she it we they me him her us them my your his its our their
  this that these those not no just very too there here what who how when where why all some
  yang dan di ke dari itu ini untuk dengan pada adalah akan tidak bukan jangan sudah udah belum
  lagi juga aja saja kayak seperti karena tapi atau kalau kalo saya aku kamu dia kita kami mereka
  ya sih dong kok deh nih tuh kan bisa ada gak nggak jadi banget
  oleh para pun lah paling sini
`);

/** Sounds between words that say nothing; cutting pauses knows the same ones. */
export const FILLERS = list(`
  ee eee eeee eh ehh ehm em emm emmm um umm ummm uh uhh uhm hmm hm hmmm mm mmm ah ahh aa aaa er erm
  anu eu euh eum
`);

/** A caption should not end on one of these: they lean on what follows. */
export const JOIN_WORDS = list(`
  yang dan atau tapi tetapi namun karena sebab untuk buat dengan di ke dari pada kepada dalam
  tentang sebagai seperti kayak kalau kalo jika bila ketika saat sambil supaya agar biar sehingga
  hingga sampai sejak setelah sebelum selama tanpa antara terhadap bagi demi per para sang si
  sebuah seorang suatu setiap tiap semua beberapa adalah ialah tidak bukan jangan belum gak nggak
  akan sudah udah telah sedang bisa harus mau lebih paling sangat terlalu makin bahwa
  the a an and or but to of in on at for from with by as because if when while that which who
  than into about is are was were be been my your his her its our their this these those
  not no can could will would should must may have has had do does did very so i we they
`);

/** A caption should not start with one of these: they belong to what came before. */
export const BACK_WORDS = list(
  'ini itu tersebut tuh nih sih lho loh dong kan deh ya yah kok pun lah kah nya too',
);

/** What a number counts. */
export const UNIT_WORDS = list(`
  juta ribu rb jt miliar milyar triliun ratus puluh persen tahun bulan minggu hari jam menit detik
  kali orang buah kg gram km meter cm mm liter ml rupiah dolar
  million billion trillion thousand hundred percent years year months month weeks week days day
  hours hour minutes minute seconds people times dollars dollar euros pounds miles meters degrees
  usd idr eur euro second k %
`);

const CURRENCY_WORDS = list('rp rp. idr usd us$ $ € £ sgd rm');

const SENTENCE_END = /[.!?…。！？]["'”’»)\]}]*$/;
const CLAUSE_END = /(?:[,;:—–]["'”’»)\]}]*|["'”’»)\]}])$/;
const CAPITALISED = /^["'“‘«([{]*\p{Lu}\p{Ll}/u;
const EDGES = /^[^\p{L}\p{N}$€£%]+|[^\p{L}\p{N}$€£%]+$/gu;
const NUMBER = /^[$€£]?[\d.,\-–/%]+[\p{L}%]{0,3}$/u;

function describe(text) {
  const trimmed = text.trim();
  const lower = trimmed.toLowerCase();
  const plain = lower.replace(EDGES, '');
  const sentenceEnd = SENTENCE_END.test(trimmed);
  const clauseEnd = !sentenceEnd && CLAUSE_END.test(trimmed);
  const punctuated = sentenceEnd || clauseEnd;
  const bare = lower.replace(/[^\p{L}\p{N}-]/gu, '');
  return {
    sentenceEnd,
    clauseEnd,
    punctuated,
    leansForward: !punctuated && JOIN_WORDS.has(plain),
    joins: JOIN_WORDS.has(plain),
    leansBack: BACK_WORDS.has(plain),
    number: /\d/.test(trimmed) && (NUMBER.test(plain) || NUMBER.test(trimmed)),
    unit: UNIT_WORDS.has(plain) || trimmed.startsWith('%'),
    currency: CURRENCY_WORDS.has(plain) || CURRENCY_WORDS.has(lower),
    capital: CAPITALISED.test(trimmed),
    length: [...trimmed].length,
    weight: [...bare.replaceAll('-', '')].length,
    content: !FUNCTION_WORDS.has(bare),
  };
}

// A transcript repeats its words, and describing one costs a dozen searches.
const known = new Map();
const KNOWN_MAX = 20000;

/** Everything that the layout and the breaks of captions ask of a word's text. */
export function wordClass(text) {
  let found = known.get(text);
  if (!found) {
    if (known.size >= KNOWN_MAX) known.clear();
    found = describe(text);
    known.set(text, found);
  }
  return found;
}

/** The word classes that tools show: whether a caption may end on this word. */
export function captionWordInfo(text) {
  const { leansForward, sentenceEnd, clauseEnd } = wordClass(String(text ?? ''));
  return { leansForward, sentenceEnd, clauseEnd };
}

/** Whether a and b are a number and its unit, or a currency and its number. */
export const numberAndUnit = (a, b) =>
  (a.number && !a.punctuated && b.unit) || (a.currency && b.number);

/** The index of the big word: the marked one, else the longest that says something. */
export function pickKey(words) {
  const marked = words.findIndex((word) => word.key);
  if (marked >= 0) return marked;
  let best = 0;
  let most = 0;
  let content = false;
  words.forEach(({ text }, i) => {
    const word = wordClass(text);
    if (!word.weight || (content && !word.content)) return;
    if (word.weight > most || (word.content && !content)) {
      best = i;
      most = word.weight;
      content = word.content;
    }
  });
  return best;
}

/** The words of a typed caption; the first *marked* one is the big word. */
export function parseCaptionText(text) {
  const words = [];
  let marked = false;
  let keyed = false;
  for (const token of String(text ?? '').split(/\s+/)) {
    if (token.startsWith('*')) marked = true;
    const shown = token.replaceAll('*', '');
    if (shown) {
      words.push({ text: shown, key: marked && !keyed });
      keyed ||= marked;
    }
    if (marked && token.replace(/^\*/, '').includes('*')) marked = false;
  }
  return words;
}
