import { type AlgoResult, lanesOf } from "../overlay/draft/advice";
import { championId } from "../shared/champion_keys";
import { type Role, roles } from "../shared/champion_pool";
import { usualLanes } from "./usual_lanes";

interface Member {
    cellId?: number;
    championId?: number;
    championKey?: string;
    assignedPosition?: string;
}

/** "tarn:lcu-update": what the League client tells of the draft. */
export interface Session {
    lcuTransportAvailable?: boolean;
    gamePhase?: string;
    myTeam?: Member[];
    theirTeam?: Member[];
    localPlayerCellId?: number;
    actions?: { type?: string }[][];
}

/** Champions as the session names them. */
export type Lanes = Partial<Record<Role, string>>;
export type Side = "myLaneAssignments" | "enemyLaneAssignments";
export type Correction = Partial<Record<Side, Lanes>>;

/** One team: who plays where, and of whom that isn't known. */
export interface Team {
    lanes: Lanes;
    others: string[];
}

export const idOf = (champion: string) => Number(champion) || championId(champion) || 0;

// By their numbers as long as the session has picks to make, else by their names.
const namesIn = ({ actions = [] }: Session) => {
    const byNumber = actions.flat().some(({ type }) => type?.trim().toLowerCase() === "pick");
    return ({ championId: id, championKey: key }: Member) => (id ? (!byNumber && key) || String(id) : undefined);
};

const positions: Record<string, Role> = { top: "TOP", jungle: "JUNGLE", middle: "MID", bottom: "ADC", utility: "SUPPORT" };

const roleOf = ({ assignedPosition = "" }: Member) => positions[assignedPosition.toLowerCase()];

const corrected = (lanes: Lanes, by: Lanes): Lanes => {
    const moved = Object.values(by);
    const kept = Object.entries(lanes).filter(([role, champion]) => !(role in by) && !moved.includes(champion));
    return { ...Object.fromEntries(kept), ...by };
};

/** Nobody has told where these play; most have one place. */
const usual = (champions: string[], told: Lanes): Lanes => {
    const left = champions.filter((champion) => !Object.values(told).includes(champion) && idOf(champion));
    const free = roles.filter((role) => !told[role]);
    return Object.fromEntries(usualLanes(left.map(idOf), free).map(([role, id]) => [role, left.find((champion) => idOf(champion) === id)]));
};

const teamOf = (champions: string[], given: Lanes, expected: Lanes, correction: Lanes = {}): Team => {
    const known = (lanes: Lanes): Lanes =>
        Object.fromEntries(
            Object.entries(lanes).flatMap(([role, named]) => {
                const champion = champions.find((each) => idOf(each) === idOf(named));
                return champion ? [[role, champion]] : [];
            }),
        );
    const placed = Object.values(given);
    const free = Object.entries(known(expected)).filter(([role, champion]) => !(role in given) && !placed.includes(champion));
    const told: Lanes = { ...Object.fromEntries(free), ...given };
    const lanes = corrected({ ...usual(champions, told), ...told }, known(correction));
    return { lanes, others: champions.filter((champion) => !Object.values(lanes).includes(champion)) };
};

/** The client's word first, then what the analysis expects, then where champions usually play; and above all the player's. */
export const lineupOf = (session: Session, advice: AlgoResult | null, correction: Correction) => {
    const nameOf = namesIn(session);
    const expected = lanesOf(advice?.match_forecast?.lanes ?? {});
    const team = (members: Member[] = [], of: "ally" | "enemy", side: Side) =>
        teamOf(
            members.flatMap((member) => nameOf(member) ?? []),
            Object.fromEntries(
                members.flatMap((member) => {
                    const role = roleOf(member);
                    const champion = nameOf(member);
                    return role && champion ? [[role, champion]] : [];
                }),
            ),
            Object.fromEntries(expected.flatMap(({ role, [of]: champion }) => (champion ? [[role, champion.key]] : []))),
            correction[side],
        );
    const myLaneAssignments = team(session.myTeam, "ally", "myLaneAssignments");
    const self = session.myTeam?.find(({ cellId }) => cellId !== undefined && cellId === session.localPlayerCellId);
    const champion = self && nameOf(self);
    return {
        myLaneAssignments,
        enemyLaneAssignments: team(session.theirTeam, "enemy", "enemyLaneAssignments"),
        ownRole: champion ? roles.find((role) => myLaneAssignments.lanes[role] === champion) : self && roleOf(self),
    };
};

/** The correction after the player has put a champion into a lane; whoever was there takes his. */
export const moved = (by: Lanes = {}, { lanes }: Team, champion: string, to: Role): Lanes => {
    const from = roles.find((role) => lanes[role] === champion);
    const { [from ?? to]: _, ...others } = by;
    const displaced = lanes[to];
    return { ...others, [to]: champion, ...(from && displaced && from !== to ? { [from]: displaced } : {}) };
};
