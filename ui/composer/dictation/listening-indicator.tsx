import { type LevelMeter, useLevels } from "./level-meter.ts";

const BARS = 28;

/** How loud the person speaks: nothing else shows that the microphone hears them. */
export function ListeningIndicator({ levels }: { levels: LevelMeter }) {
  const shown = useLevels(levels).slice(-BARS);
  return (
    <span role="img" aria-label="Listening" className="flex h-4 items-center gap-0.5 px-1">
      {shown.map((level, index) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: the bars stay, their heights change
          key={index}
          style={{ height: Math.max(2, Math.round(Math.min(1, level) ** 0.6 * 16)) }}
          className="w-0.5 shrink-0 rounded-full bg-accent transition-[height] duration-75"
        />
      ))}
    </span>
  );
}
