/** How long an opponent's spells take, beside each other, and below them his items. */
export const SpellsAndItems = ({ cooldowns, items }: { cooldowns: string[]; items: string[] }) => (
    <>
        {cooldowns.length > 0 && (
            <li class="cooldowns">
                {cooldowns.map((text) => (
                    <span>{text}</span>
                ))}
            </li>
        )}
        {items.map((item) => (
            <li>{item}</li>
        ))}
    </>
);
