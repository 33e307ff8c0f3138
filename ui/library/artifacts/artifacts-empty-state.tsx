/*
 * Tells that there are no artifacts yet and offers a button to the start page, where a new chat
 * can begin.
 */
import { useNavigate } from "@tanstack/react-router";
import { Shapes } from "lucide-react";
import { Button } from "../../kit/button.tsx";
import { EmptyState } from "../../kit/empty-state.tsx";

export function ArtifactsEmptyState() {
  const navigate = useNavigate();
  return (
    <EmptyState
      icon={Shapes}
      title="No artifacts yet"
      description="When a reply builds something, like a page, a component or a diagram, it’s kept here."
      action={
        <Button size="sm" variant="primary" onClick={() => navigate({ to: "/" })}>
          New chat
        </Button>
      }
      className="rounded-lg border py-14"
    />
  );
}
