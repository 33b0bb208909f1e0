import { useState } from "preact/hooks";
import { championNamed } from "../shared/champion_keys";
import { championName } from "../shared/champions";
import { type Role, roles } from "../shared/champion_pool";
import { Picture } from "../shared/parts/picture";
import { useTexts } from "../shared/texts";
import { type Correction, idOf, type lineupOf, moved, type Side } from "./lineup";
import * as texts from "./texts";

const nameOf = (champion: string) => championName(idOf(champion), championNamed(champion));

interface Chosen {
    side: Side;
    champion: string;
}

/** Both teams by lane, the player's on the left. A click on a champion and one on a lane move him there. */
export const LanesPanel = (props: {
    lineup: ReturnType<typeof lineupOf>;
    correction: Correction;
    correct: (correction: Correction) => void;
    reset: () => void;
}) => {
    const t = useTexts(texts);
    const { lineup, correction } = props;
    const [chosen, choose] = useState<Chosen | null>(null);

    const click = (side: Side, champion?: string, to?: Role) => {
        if (chosen?.side !== side || !to) return choose(champion && champion !== chosen?.champion ? { side, champion } : null);
        choose(null);
        if (chosen.champion !== champion)
            props.correct({ ...correction, [side]: moved(correction[side], lineup[side], chosen.champion, to) });
    };
    const Champion = ({ side, champion, lane }: { side: Side; champion?: string; lane?: Role }) => (
        <button
            type="button"
            class={side === "enemyLaneAssignments" ? "enemy" : undefined}
            aria-pressed={chosen !== null && chosen.champion === champion && chosen.side === side}
            disabled={!champion && chosen?.side !== side}
            onClick={() => click(side, champion, lane)}
        >
            {champion && <Picture of="champion" id={idOf(champion) || champion} name={nameOf(champion)} size={32} />}
            <span>{champion ? nameOf(champion) : chosen?.side === side ? t.free : ""}</span>
        </button>
    );
    const others = (["myLaneAssignments", "enemyLaneAssignments"] as const).flatMap((side) =>
        lineup[side].others.map((champion) => <Champion key={champion} side={side} champion={champion} />),
    );
    const isCorrected = Object.values(correction).some((lanes) => Object.keys(lanes).length > 0);
    return (
        <main class="lanes">
            <ul>
                {roles.map((role) => {
                    const ally = lineup.myLaneAssignments.lanes[role];
                    return (
                        <li key={role} class={ally && ally === lineup.self ? "self" : undefined}>
                            <Champion side="myLaneAssignments" champion={ally} lane={role} />
                            <small>{t.roles[role]}</small>
                            <Champion side="enemyLaneAssignments" champion={lineup.enemyLaneAssignments.lanes[role]} lane={role} />
                        </li>
                    );
                })}
            </ul>
            {others.length > 0 && (
                <p>
                    <small>{t.others}</small>
                    {others}
                </p>
            )}
            <footer>
                <small>{chosen ? t.move.replace("{name}", nameOf(chosen.champion)) : t.hint}</small>
                {isCorrected && (
                    <button type="button" onClick={props.reset}>
                        {t.automatic}
                    </button>
                )}
            </footer>
        </main>
    );
};
