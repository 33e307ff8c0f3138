/** A passage to which a message replies. */
export function QuotedTextBlock({ text }: { text: string }) {
  return (
    <blockquote className="line-clamp-4 max-w-[85%] whitespace-pre-wrap border-l-2 border-strong pl-3 text-secondary">
      {text}
    </blockquote>
  );
}
