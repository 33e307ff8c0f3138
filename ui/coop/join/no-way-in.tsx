/*
 * Plain message with a title, a text and a Back button, whose wording and effect both come from
 * the parent.
 */
import { Button } from "../../kit/button.tsx";

export interface NoWayInProps {
  title: string;
  text: string;
  onBack: () => void;
}

export function NoWayIn({ title, text, onBack }: NoWayInProps) {
  return (
    <>
      <div>
        <h1 className="font-semibold text-lg">{title}</h1>
        <p className="mt-1 text-secondary">{text}</p>
      </div>
      <Button className="self-end" onClick={onBack}>
        Back
      </Button>
    </>
  );
}
