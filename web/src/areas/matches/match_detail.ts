import { sources } from "../../shared/source";

type Statistics = Partial<Record<string, unknown>>;

/** A player of a match. Some sources keep the numbers in `stats`, others beside it. */
interface Participant extends Statistics {
    participantId: number;
    teamId: number;
    championId: number;
    stats?: Statistics;
}

interface Place {
    participantId: number;
    role?: string;
}

export interface MatchDetail {
    game: {
        gameId: number;
        queueId?: number;
        gameCreation?: number;
        gameDuration?: number;
        participants?: Participant[];
        participantIdentities?: { participantId: number; player?: { gameName?: string; summonerName?: string } }[];
    };
    matchContext?: {
        focus?: Place | null;
        teams?: { ally?: Place[]; enemy?: Place[] };
    };
    matchImpactScorecard?: { participants?: { participantId: number; score?: number | null }[] };
    /** One of the sources failed; the match comes from another. */
    warning?: string | null;
}

export const matchDetail = sources<string, MatchDetail>((id) => ({
    ask: "player_inspector_load_game",
    args: { request: { gameId: id } },
}));

export interface MatchPlayer {
    id: number;
    isSelf: boolean;
    championId: number;
    championName?: string;
    name?: string;
    role?: string;
    win?: boolean;
    score?: number;
    /** The most important rune, and the tree that he took others from. */
    runes: number[];
    items: number[];
    numbers: Record<"kills" | "deaths" | "assists" | "damage" | "gold" | "minions" | "vision", number | undefined>;
}

const isWin = (value: unknown) => (typeof value === "boolean" ? value : value === "Win" ? true : value === "Fail" ? false : undefined);

/** The teams of a match, the player's own first. */
export const teamsOf = ({ game, matchContext, matchImpactScorecard }: MatchDetail) => {
    const places = [...(matchContext?.teams?.ally ?? []), ...(matchContext?.teams?.enemy ?? [])];
    const self = matchContext?.focus?.participantId;
    const teams = new Map<number, MatchPlayer[]>();
    for (const participant of game.participants ?? []) {
        const { participantId: id, teamId, championId } = participant;
        const stats = participant.stats ?? participant;
        const read = (key: string) => (typeof stats[key] === "number" ? stats[key] : undefined);
        const sum = (...values: (number | undefined)[]) =>
            values.every((value) => value === undefined) ? undefined : values.reduce<number>((all, value) => all + (value ?? 0), 0);
        const those = (...keys: string[]) => keys.flatMap((key) => read(key) || []);
        const identity = game.participantIdentities?.find(({ participantId }) => participantId === id)?.player;
        const player: MatchPlayer = {
            id,
            isSelf: id === self,
            championId,
            championName: typeof stats.championName === "string" ? stats.championName : undefined,
            name: identity?.gameName || identity?.summonerName,
            role: places.find(({ participantId }) => participantId === id)?.role,
            win: isWin(stats.win),
            score: matchImpactScorecard?.participants?.find(({ participantId }) => participantId === id)?.score ?? undefined,
            runes: those("perk0", "perkSubStyle"),
            items: those("item0", "item1", "item2", "item3", "item4", "item5", "item6"),
            numbers: {
                kills: read("kills"),
                deaths: read("deaths"),
                assists: read("assists"),
                damage: read("totalDamageDealtToChampions"),
                gold: read("goldEarned"),
                minions: sum(read("totalMinionsKilled"), read("neutralMinionsKilled")),
                vision: read("visionScore"),
            },
        };
        teams.set(teamId, [...(teams.get(teamId) ?? []), player]);
    }
    const hasSelf = (team: MatchPlayer[]) => Number(team.some(({ isSelf }) => isSelf));
    return [...teams.values()].sort((a, b) => hasSelf(b) - hasSelf(a));
};
