export interface SpeakerTurn<Speaker> {
  readonly speaker: Speaker;
  readonly text: string;
}

const LONGEST_LABEL = 40;

/**
 * Who says what in a text with lines such as "Ann: Hello". A line that names no speaker goes on with
 * what was said before it.
 */
export function speakerTurns<Speaker extends { readonly name: string }>(
  text: string,
  speakers: readonly Speaker[],
): SpeakerTurn<Speaker>[] {
  const [first] = speakers;
  const turns: SpeakerTurn<Speaker>[] = [];
  for (const line of text.split(/[\r\n]+/).map((each) => each.trim())) {
    const last = turns.at(-1);
    const turn = labelled(line, speakers);
    if (turn) turns.push(turn);
    else if (line && last) turns.splice(-1, 1, { ...last, text: `${last.text} ${line}` });
    else if (line && first) turns.push({ speaker: first, text: line });
  }
  return turns;
}

function labelled<Speaker extends { readonly name: string }>(
  line: string,
  speakers: readonly Speaker[],
): SpeakerTurn<Speaker> | undefined {
  const colon = line.indexOf(":");
  const label = line.slice(0, Math.max(0, colon)).trim().toLowerCase();
  const text = line.slice(colon + 1).trim();
  if (!label || label.length > LONGEST_LABEL || !text) return undefined;
  const speaker = speakers.find(({ name }) => name.toLowerCase() === label);
  return speaker && { speaker, text };
}
