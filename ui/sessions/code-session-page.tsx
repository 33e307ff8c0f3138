import { Navigate, useParams } from "@tanstack/react-router";
import { CodeSession } from "./code/code-session.tsx";

/** Up to four Code sessions side by side. */
export default function CodeSessionPage() {
  const { sessionId = "" } = useParams({ strict: false }) as { sessionId?: string };
  if (sessionId === "new") return <Navigate to="/code" replace />;
  return <CodeSession key={sessionId} sessionId={sessionId} />;
}
