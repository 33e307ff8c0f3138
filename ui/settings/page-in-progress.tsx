import { Hammer } from "lucide-react";
import { EmptyState } from "../kit/empty-state.tsx";

/** Stands for pages that are being built. */
export function PageInProgress() {
  return <EmptyState icon={Hammer} title="This page isn’t ready yet" />;
}
