const clauses = /[^，。；！？：\n]+[，。；！？：”）]*|\n/g;

/** Chinese has no spaces: its lines break between clauses, not within a word. */
export const Clauses = ({ text }: { text: string }) => {
    const parts = text.match(clauses) ?? [];
    return <>{parts.length > 1 ? parts.map((part) => (part === "\n" ? part : <span class="clause">{part}</span>)) : text}</>;
};
