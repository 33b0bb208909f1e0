import { useRef, useState } from "preact/hooks";
import { championNamed } from "../shared/champion_keys";
import { championName } from "../shared/champions";
import { type Role, roles } from "../shared/champion_pool";
import { CloseButton } from "../overlay/draft/close_button";
import { Picture } from "../shared/parts/picture";
import { useTexts } from "../shared/texts";
import { type Correction, idOf, type lineupOf, moved, type Side } from "./lineup";
import * as texts from "./texts";

const nameOf = (champion: string) => championName(idOf(champion), championNamed(champion));

interface Chosen {
    side: Side;
    champion: string;
}

/**
 * Both teams by lane, the player's on the left. A click on a champion and one on a lane move him there. Where the panel
 * would lie on the client, it begins as its title alone.
 */
export const LanesPanel = (props: {
    folded?: boolean;
    fold: (folded: boolean) => void;
    lineup: ReturnType<typeof lineupOf>;
    correction: Correction;
    correct: (correction: Correction) => void;
    reset: () => void;
    drag: () => void;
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
    const nobody = (side: Side, lane?: Role) => {
        if (chosen?.side === side) return t.free;
        return side === "myLaneAssignments" && lane === lineup.ownRole ? t.you : "";
    };
    const button = (side: Side, champion?: string, lane?: Role) => (
        <button
            key={`${side} ${lane ?? champion}`}
            type="button"
            class={side === "enemyLaneAssignments" ? "enemy" : undefined}
            aria-pressed={chosen !== null && chosen.champion === champion && chosen.side === side}
            disabled={!champion && chosen?.side !== side}
            onClick={() => click(side, champion, lane)}
        >
            {champion && <Picture of="champion" id={idOf(champion) || champion} name={nameOf(champion)} size={32} />}
            <span>{champion ? nameOf(champion) : nobody(side, lane)}</span>
        </button>
    );
    const others = (["myLaneAssignments", "enemyLaneAssignments"] as const).flatMap((side) =>
        lineup[side].others.map((champion) => button(side, champion)),
    );
    const hasAnybody = others.length > 0 || Object.keys({ ...lineup.myLaneAssignments.lanes, ...lineup.enemyLaneAssignments.lanes }).length > 0;
    const isCorrected = Object.values(correction).some((lanes) => Object.keys(lanes).length > 0);
    const { folded = false } = props;
    const isHeld = useRef(false);
    const header = (
        <header onPointerDown={({ button, target }) => button === 0 && !(target as Element).closest("button") && props.drag()}>
            <i class="grip" />
            <button
                type="button"
                class="fold"
                aria-expanded={!folded}
                title={folded ? t.open : t.fold}
                onClick={() => props.fold(!folded)}
                // The panel can be pulled by its title, too.
                onPointerDown={({ button, pointerId, currentTarget }) => {
                    isHeld.current = button === 0;
                    currentTarget.setPointerCapture(pointerId);
                }}
                onPointerMove={({ buttons }) => {
                    if (buttons === 1 && isHeld.current) props.drag();
                    isHeld.current = false;
                }}
            >
                {t.title}
            </button>
            <CloseButton />
        </header>
    );
    if (folded) return <main class="lanes">{header}</main>;
    return (
        <main class="lanes">
            {header}
            <ul>
                {roles.map((role) => (
                    <li key={role} class={role === lineup.ownRole ? "self" : undefined}>
                        {button("myLaneAssignments", lineup.myLaneAssignments.lanes[role], role)}
                        <button type="button" class="role" disabled={!chosen} onClick={() => click(chosen!.side, lineup[chosen!.side].lanes[role], role)}>
                            {t.roles[role]}
                        </button>
                        {button("enemyLaneAssignments", lineup.enemyLaneAssignments.lanes[role], role)}
                    </li>
                ))}
            </ul>
            {others.length > 0 && (
                <p>
                    <small>{t.others}</small>
                    {others}
                </p>
            )}
            <footer>
                <small>{chosen ? t.move.replace("{name}", nameOf(chosen.champion)) : hasAnybody && t.hint}</small>
                {isCorrected && (
                    <button type="button" onClick={props.reset}>
                        {t.automatic}
                    </button>
                )}
            </footer>
        </main>
    );
};
