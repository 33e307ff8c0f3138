/** The named characters of HTML 4, which are all that pages use in practice. */
const NAMED = `
quot " amp & apos ' lt < gt > nbsp \u00a0 iexcl ¡ cent ¢ pound £ curren ¤ yen ¥ brvbar ¦ sect § uml ¨
copy © ordf ª laquo « not ¬ shy \u00ad reg ® macr ¯ deg ° plusmn ± sup2 ² sup3 ³ acute ´ micro µ para ¶
middot · cedil ¸ sup1 ¹ ordm º raquo » frac14 ¼ frac12 ½ frac34 ¾ iquest ¿ Agrave À Aacute Á Acirc Â
Atilde Ã Auml Ä Aring Å AElig Æ Ccedil Ç Egrave È Eacute É Ecirc Ê Euml Ë Igrave Ì Iacute Í Icirc Î
Iuml Ï ETH Ð Ntilde Ñ Ograve Ò Oacute Ó Ocirc Ô Otilde Õ Ouml Ö times × Oslash Ø Ugrave Ù Uacute Ú
Ucirc Û Uuml Ü Yacute Ý THORN Þ szlig ß agrave à aacute á acirc â atilde ã auml ä aring å aelig æ
ccedil ç egrave è eacute é ecirc ê euml ë igrave ì iacute í icirc î iuml ï eth ð ntilde ñ ograve ò
oacute ó ocirc ô otilde õ ouml ö divide ÷ oslash ø ugrave ù uacute ú ucirc û uuml ü yacute ý thorn þ
yuml ÿ OElig Œ oelig œ Scaron Š scaron š Yuml Ÿ fnof ƒ circ ˆ tilde ˜ Alpha Α Beta Β Gamma Γ Delta Δ
Epsilon Ε Zeta Ζ Eta Η Theta Θ Iota Ι Kappa Κ Lambda Λ Mu Μ Nu Ν Xi Ξ Omicron Ο Pi Π Rho Ρ Sigma Σ
Tau Τ Upsilon Υ Phi Φ Chi Χ Psi Ψ Omega Ω alpha α beta β gamma γ delta δ epsilon ε zeta ζ eta η
theta θ iota ι kappa κ lambda λ mu μ nu ν xi ξ omicron ο pi π rho ρ sigmaf ς sigma σ tau τ upsilon υ
phi φ chi χ psi ψ omega ω thetasym ϑ upsih ϒ piv ϖ ensp \u2002 emsp \u2003 thinsp \u2009 zwnj \u200c
zwj \u200d lrm \u200e rlm \u200f ndash – mdash — lsquo ‘ rsquo ’ sbquo ‚ ldquo “ rdquo ” bdquo „
dagger † Dagger ‡ bull • hellip … permil ‰ prime ′ Prime ″ lsaquo ‹ rsaquo › oline ‾ frasl ⁄ euro €
image ℑ weierp ℘ real ℜ trade ™ alefsym ℵ larr ← uarr ↑ rarr → darr ↓ harr ↔ crarr ↵ lArr ⇐ uArr ⇑
rArr ⇒ dArr ⇓ hArr ⇔ forall ∀ part ∂ exist ∃ empty ∅ nabla ∇ isin ∈ notin ∉ ni ∋ prod ∏ sum ∑ minus −
lowast ∗ radic √ prop ∝ infin ∞ ang ∠ and ∧ or ∨ cap ∩ cup ∪ int ∫ there4 ∴ sim ∼ cong ≅ asymp ≈ ne ≠
equiv ≡ le ≤ ge ≥ sub ⊂ sup ⊃ nsub ⊄ sube ⊆ supe ⊇ oplus ⊕ otimes ⊗ perp ⊥ sdot ⋅ lceil ⌈ rceil ⌉
lfloor ⌊ rfloor ⌋ lang ⟨ rang ⟩ loz ◊ spades ♠ clubs ♣ hearts ♥ diams ♦ check ✓ NewLine \n Tab \t
lbrace { rbrace } lbrack [ rbrack ] lpar ( rpar ) colon : semi ; comma , period . sol / bsol \\ num #
dollar $ percnt % ast * plus + equals = quest ? excl ! lowbar _ vert | grave \` commat @ Hat ^`;

/**
 * Case counts in the keys: dagger and Dagger are different characters.
 */
const characters = new Map<string, string>();
// Each match takes a name, one space and one character. The s flag lets that character be a line
// break, which NewLine needs, and the u flag keeps a character beyond 16 bits whole. Since the
// character is used up with its name, the underscore of lowbar isn't taken for the next name.
for (const [, name = "", character = ""] of NAMED.matchAll(/(\w+) (.)/gsu)) {
  characters.set(name, character);
}

/** What bytes of Windows' own character set mean to browsers when they are given as numbers. */
const WINDOWS = "€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ";

/**
 * The semicolon may be missing, but a name followed by a letter, digit, underscore or equals sign
 * is left alone, so that the address "?a=1&copy=2" keeps its parameter. Unknown names stay as
 * written. The text is gone through once: "&amp;lt;" becomes "&lt;" and no more.
 */
export const decodeEntities = (text: string): string =>
  text.includes("&")
    ? text.replace(
        /&(?:#x([\da-f]{1,6})|#(\d{1,7})|(\w{2,10})(?![\w=]));?/gi,
        (whole, hex, decimal, name) =>
          name ? (characters.get(name) ?? whole) : numbered(hex, decimal),
      )
    : text;

function numbered(hex: string | undefined, decimal: string): string {
  const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
  // WINDOWS needs one entry for each of these 32 codes, even the unassigned ones, or later ones
  // would shift. For example, 151 is 0x97, which gives index 23, the long dash.
  if (code >= 0x80 && code <= 0x9f) return WINDOWS[code - 0x80] ?? "";
  // Zero, halves of surrogate pairs and numbers past the last code point become the replacement
  // character. Without the upper bound, fromCodePoint would throw, as seven decimal digits reach
  // 9,999,999.
  const isCharacter = code > 0 && code <= 0x10ffff && !(code >= 0xd800 && code <= 0xdfff);
  return isCharacter ? String.fromCodePoint(code) : "\ufffd";
}
