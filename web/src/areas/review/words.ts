import { type Taker, takenWords } from "../../shared/taken";
import { useTexts } from "../../shared/texts";
import { championOf, type KeyEvent, type Payload, playersOf } from "./facts";
import * as texts from "./texts";

type Words = typeof texts.zh;

const takerOf = ({ actor_slot: actor, team }: KeyEvent, self: string): Taker =>
    actor === self ? "you" : team === "ALLY" ? "ours" : team === "ENEMY" ? "theirs" : "unknown";

/** An event in the player's words. */
export const useEventWords = (payload: Payload) => {
    const t = useTexts(texts);
    const self = payload.core.match.focus_player_slot;
    const nameOf = (slot: string | null | undefined, t: Words) => {
        const player = playersOf(payload).find((each) => each.slot === slot);
        return player ? championOf(player) || t.somebody : t.nobody;
    };
    return (event: KeyEvent) => {
        const { actor_slot: actor, victim_slot: victim, raw } = event;
        if (event.type === "CHAMPION_KILL") {
            if (actor === self) return t.killed(nameOf(victim, t));
            if (victim === self) return t.killedBy(nameOf(actor, t));
            return t.others(nameOf(actor, t), nameOf(victim, t));
        }
        if (event.type === "ELITE_MONSTER_KILL") return takenWords(raw?.monsterType, takerOf(event, self));
        if (event.type === "BUILDING_KILL") return takenWords(raw?.buildingType, takerOf(event, self));
        if (event.type === "TURRET_PLATE_DESTROYED") return takenWords("TURRET_PLATE", takerOf(event, self));
        return "";
    };
};
