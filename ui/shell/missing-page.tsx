import { Construction } from "lucide-react";
import { EmptyState } from "../kit/empty-state.tsx";

/** Stands where a page isn't part of this version yet. */
export function MissingPage() {
  return (
    <EmptyState
      icon={Construction}
      title="This page isn’t here yet"
      description="It comes with a later version of Velmora."
      className="m-auto"
    />
  );
}
