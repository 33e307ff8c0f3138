/*
 * Switches between chats and code without holding any state: the choice only navigates to that
 * tab's home route, and the control moves once the parent passes the new `tab`.
 */
import { useNavigate } from "@tanstack/react-router";
import { CodeXml, MessageCircle } from "lucide-react";
import { tabHomeRoutes } from "../../client/tab-routes.ts";
import { SegmentedControl } from "../../kit/segmented-control.tsx";

/**
 * `as const` keeps the values as the literals "chat" and "code".
 */
const items = [
  { value: "chat", label: "Chat", icon: MessageCircle },
  { value: "code", label: "Code", icon: CodeXml },
] as const;

export function ModeSwitch({ tab }: { tab: "chat" | "code" }) {
  const navigate = useNavigate();
  return (
    <SegmentedControl
      aria-label="Mode"
      variant="icon"
      size="sm"
      items={items}
      value={tab}
      onValueChange={(next) => void navigate({ to: tabHomeRoutes[next] })}
    />
  );
}
