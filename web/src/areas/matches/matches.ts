import { useLayoutEffect, useRef } from "preact/hooks";
import { usePlayer } from "../../main/connection";
import { type Source, sources, useSource } from "../../shared/source";

export interface Rank {
    queueType: string;
    tier?: string | null;
    division?: string | null;
    leaguePoints?: number | null;
    wins?: number | null;
    losses?: number | null;
}

/** How much a player did for his match: a score, his place by it in his team, and what he is called if he was clearly the best. */
export interface Impact {
    score?: number | null;
    teamRank?: number | null;
    badge?: "MVP" | "SVP" | null;
}

/** A match as the list has it. Numbers are 0 and texts empty where they aren't known. */
export interface Match {
    gameId: number;
    gameCreation: number;
    gameDuration: number;
    queueId: number;
    championId: number;
    championName?: string;
    opponentChampionId?: number | null;
    opponentChampion?: string | null;
    win: boolean;
    kills: number;
    deaths: number;
    assists: number;
    role?: string;
    matchImpact?: Impact | null;
}

export interface Partner {
    id: string;
    name: string;
    profileIconId: number;
    games: number;
    wins: number;
}

export interface MatchPage {
    matches: Match[];
    page: number;
    totalPages: number;
    puuid: string;
    syncStatus: string;
    duoPartners?: Partner[];
    /** Whose they are, while the client is closed */
    offlineAccount?: { gameName: string; profileIconId: number; summonerLevel: number; rank?: { queues?: Rank[] } };
}

export interface ListUpdate {
    puuid: string;
    /** The list couldn't be renewed: what is shown stays. */
    warning?: string;
}

/** The player's matches, 20 at a time; page 1 has the newest. */
export const matchPage = sources<number, MatchPage>((page) => ({
    ask: "player_inspector_get_local_matches",
    args: { payload: { page, pageSize: 20 } },
    event: ["tarn:local-matches-updated", "tarn:gameflow-phase"],
    isNews: (said: ListUpdate | string) => typeof said !== "object" || !said?.warning,
    retry: ["local_matches_cache_busy", "local_matches_account_changed"],
}));

/** What belongs to a player. Nothing tells that it may be another one when the client opens or closes, so it is asked then. */
export const usePlayers = <T>(of: Source<T>) => {
    const player = usePlayer();
    const before = useRef(player);
    const known = useSource(of);
    useLayoutEffect(() => {
        if (before.current !== undefined && before.current !== player) void known.again();
        before.current = player;
    }, [player]);
    return known;
};

export const useNewestMatches = () => usePlayers(matchPage(1));

/** Nobody wins a remake, though the client counts it as lost. */
export const isRemake = (seconds = 0) => seconds > 0 && seconds < 300;

/** Whether the player won; undefined if that isn't known. */
export const outcome = ({ championId, gameDuration, win }: Match) => (championId < 1 || isRemake(gameDuration) ? undefined : win);

/** The ranks of the player who is signed in to the client. */
export const ranksOf = sources<string, { data: { queues: Rank[] } }>((puuid) => ({
    ask: "player_profile_get_ranked_stats",
    args: { expectedPuuid: puuid },
    event: "tarn:local-matches-updated",
    retry: ["ranked_account_changed"],
}));
