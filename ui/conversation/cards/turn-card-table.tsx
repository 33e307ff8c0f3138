import { PlainCard } from "./plain-card.tsx";
import type { MediaCardProps, TurnCards } from "./turn-cards.ts";

const MediaCard = ({ step }: MediaCardProps) => <PlainCard call={step.call} result={step.result} />;

export const turnCards: TurnCards = {
  visual: PlainCard,
  artifact: PlainCard,
  image: MediaCard,
  video: MediaCard,
  audio: MediaCard,
};
