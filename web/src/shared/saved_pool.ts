import { call } from "./call";
import type { ChampionPool, Role } from "./champion_pool";
import { source } from "./source";

export const championPool = source<ChampionPool>({ ask: "bp_pool_snapshot", event: "tarn:bp-pool-state", brings: "value" });

/**
 * The program takes all champions of a role at once. They show before it has answered, or what he changes next would bring
 * back what he has just removed.
 */
export const saveHeroes = (role: Role, heroes: number[]) => {
    const now = championPool.known.value!;
    const wanted: ChampionPool = { ...now, roles: { ...now.roles, [role]: { heroes, source: "user" } } };
    return championPool.save(wanted, () => call("bp_pool_update", { action: "save", lane: role, heroes }));
};
