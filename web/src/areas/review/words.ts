import { useTexts } from "../../shared/texts";
import { championOf, type KeyEvent, type Payload, playersOf } from "./facts";
import * as texts from "./texts";

type Words = typeof texts.zh;

const ofTeam = (event: KeyEvent, ours: string, theirs: string, somebodys: string) =>
    event.team === "ALLY" ? ours : event.team === "ENEMY" ? theirs : somebodys;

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
        if (event.type === "ELITE_MONSTER_KILL") {
            const monster = t.monsters[raw?.monsterType ?? ""] ?? t.monster;
            return ofTeam(event, t.weTook(monster), t.theyTook(monster), t.fell(monster));
        }
        if (event.type === "BUILDING_KILL") {
            const building = raw?.buildingType === "INHIBITOR_BUILDING" ? t.inhibitor : t.tower;
            return ofTeam(event, t.weTook(building), t.theyTook(building), t.fell(building));
        }
        return "";
    };
};
