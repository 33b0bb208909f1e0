import { call } from "./call";
import { ownAddress } from "./own_address";

export type PictureOf = "champion" | "item" | "rune" | "spell" | "player";

/** Where the League client has a picture that runs here, and where public hosts have it. */
interface Addresses {
    localUrl: string;
    remoteUrl?: string;
    cdragonUrl?: string;
}

const ofClient = (kind: "item" | "rune") => (id: string | number) =>
    call<Addresses>("assets_resolve_game_icon", { payload: { kind, id: Number(id) } });

const addressesOf: Partial<Record<PictureOf, (id: string | number) => Promise<Addresses>>> = {
    champion: (id) =>
        call("assets_resolve_champion_icon", { payload: Number(id) ? { championId: id } : { heroKey: id } }),
    item: ofClient("item"),
    rune: ofClient("rune"),
    player: (profileIconId) => call("assets_resolve_profile_icon", { payload: { profileIconId } }),
};

// Each picture that is being fetched takes a thread of the program.
const atOnce = 4;
const waiting: (() => void)[] = [];
let busy = 0;

const inTurn = async <T>(task: () => Promise<T>) => {
    if (busy < atOnce) busy += 1;
    else await new Promise<void>((begin) => waiting.push(begin));
    try {
        return await task();
    } finally {
        const next = waiting.shift();
        if (next) next();
        else busy -= 1;
    }
};

const load = async (url: string) => {
    const answer = await fetch(ownAddress(url));
    if (!answer.ok) throw new Error(`no picture: ${answer.status}`);
    return URL.createObjectURL(await answer.blob());
};

const loadRemote = async (url: string) => {
    const { localUrl } = await call<{ localUrl: string }>("assets_cache_remote_image", { url });
    return load(localUrl);
};

const find = async (of: PictureOf, id: string | number) => {
    const { localUrl, remoteUrl, cdragonUrl } = await addressesOf[of]!(id);
    const ways = [localUrl && (() => load(localUrl)), ...[remoteUrl, cdragonUrl].map((url) => url && (() => loadRemote(url)))];
    for (const way of ways) {
        const found = way && (await way().catch(() => undefined));
        if (found) return found;
    }
    return undefined;
};

const found = new Map<string, Promise<string | undefined>>();

/** The address under which the page can show a picture; undefined when there is none. All who ask share one answer. */
export const pictureAddress = (of: PictureOf, id: string | number) => {
    const name = `${of} ${id}`;
    const known = found.get(name);
    if (known || !addressesOf[of]) return known ?? Promise.resolve(undefined);
    const address = inTurn(() => find(of, id)).catch(() => undefined);
    found.set(name, address);
    // The client may be there the next time, or the network.
    void address.then((url) => url ?? found.delete(name));
    return address;
};
