import { championNamed } from "../shared/champion_keys";
import { number, signed, unknown } from "../shared/formats";
import { Picture } from "../shared/parts/picture";
import { useTexts } from "../shared/texts";
import * as texts from "./texts";

interface Player {
    championKey?: string;
    championName?: string;
    netWorth: number | null;
}

/** "tarn:economy-data": what everybody's items are worth. Null is what isn't known. */
export interface Economy {
    rows: { slotLabel: string; ally: Player | null; enemy: Player | null; diff: number | null }[];
    totals: { ally: number | null; enemy: number | null; diff: number | null };
    pricePatchVerified: boolean; // else nobody knows a price, and there is nothing to compare
}

const gold = (value: number | null | undefined) => (typeof value === "number" ? number(value) : unknown);

const Difference = ({ of }: { of: number | null }) => (
    <b class={of ? (of > 0 ? "ahead" : "behind") : undefined}>{of === null ? unknown : signed(of)}</b>
);

const Champion = ({ player }: { player: Player | null }) => {
    const key = player?.championKey ?? player?.championName ?? "";
    return key ? <Picture of="champion" id={key} name={championNamed(key, player?.championName)} size={28} /> : <span />;
};

/** The player's side is on the left. */
export const EconomyPanel = ({ economy: { rows, totals } }: { economy: Economy }) => {
    const t = useTexts(texts);
    return (
        <ul class="economy">
            <li class="totals">
                <span class="ally">{gold(totals.ally)}</span>
                <span>
                    <small>{t.total}</small>
                    <Difference of={totals.diff} />
                </span>
                <span>{gold(totals.enemy)}</span>
            </li>
            {rows.map(({ slotLabel, ally, enemy, diff }) => (
                <li key={slotLabel}>
                    <Champion player={ally} />
                    <span class="ally">{gold(ally?.netWorth)}</span>
                    <span>
                        <small>{t.lanes[slotLabel] ?? unknown}</small>
                        <Difference of={diff} />
                    </span>
                    <span>{gold(enemy?.netWorth)}</span>
                    <Champion player={enemy} />
                </li>
            ))}
        </ul>
    );
};
