import { Component, type ReactNode } from "react";
import { recordLastError } from "../client/last-error.ts";
import { Button } from "./button.tsx";
import { EmptyState } from "./empty-state.tsx";

interface ErrorBoundaryProps {
  children: ReactNode;
  /** What couldn't be shown, in a sentence. */
  title?: string;
}

/** Keeps a part of the page that fails from taking the rest with it, and offers another try. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { failure: unknown }> {
  override state = { failure: undefined };

  static getDerivedStateFromError = (failure: unknown) => ({ failure });

  override componentDidCatch(failure: unknown) {
    recordLastError(failure);
  }

  override render() {
    const { children, title = "This couldn’t be shown" } = this.props;
    if (this.state.failure === undefined) return children;
    return (
      <EmptyState
        title={title}
        description="It may work when you try again. If not, reload the window."
        action={
          <Button size="sm" onClick={() => this.setState({ failure: undefined })}>
            Try again
          </Button>
        }
      />
    );
  }
}
