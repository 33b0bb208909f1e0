import { bestOf, Grade } from "./grades";

interface Hero {
    id: number;
    name?: string;
    display_grade: string;
    offeredIndex: number;
}

/** What the program says of the champions that the player could take. */
export interface HeroOffer {
    presentation?: string;
    currentHeroes?: Hero[];
    /** `unavailableReason`: why there are no grades. */
    runtime?: { draftSlotCount?: number; draftSlotGapPx?: number | null; unavailableReason?: string };
}

/** One grade below each champion of the row in the League client. */
export const Heroes = ({ offer }: { offer: HeroOffer }) => {
    const { currentHeroes = [], runtime } = offer;
    if (offer.presentation !== "overlay_mayhem_draft_heroes") return null;
    const rated = currentHeroes.filter(({ display_grade }) => display_grade !== "?");
    const best = bestOf(rated.map(({ display_grade }) => display_grade));
    return (
        <ul class="heroes" style={{ gridTemplateColumns: `repeat(${runtime?.draftSlotCount ?? 10}, 1fr)`, columnGap: `${runtime?.draftSlotGapPx ?? 0}px` }}>
            {rated.map(({ id, display_grade, offeredIndex }) => (
                <li key={id} style={{ gridColumn: offeredIndex + 1 }}>
                    <Grade grade={display_grade} best={display_grade === best} />
                </li>
            ))}
        </ul>
    );
};
