import { useLayoutEffect } from "preact/hooks";
import { native } from "../shared/native";
import { open } from "../shared/router";
import { lookUp } from "./places";

type Payload = Partial<Record<string, unknown>>;

// What other windows do that leads the player to a page of this one.
const addresses: Record<string, (payload: Payload) => string | undefined> = {
    "tarn:postgame-popup-action": ({ action, gameId, at }) => {
        if (action === "login") return "/settings/account";
        if (action !== "open-review" || !gameId) return undefined;
        return typeof at === "number" ? `/matches/${gameId}/scenes?at=${Math.floor(at)}` : `/matches/${gameId}/review`;
    },
    "tarn:bp-pool-upgrade": () => "/champions",
    "tarn:companion-open-settings": ({ group }) => `/settings/${group}`,
    "tarn:overlay-open-live-workspace": ({ championId }) => (championId ? `/?champion=${championId}` : "/"),
};

/** Where an event leads, if there is such a page. */
export const addressAfter = (event: string, payload: Payload) => {
    const address = addresses[event]?.(payload);
    if (!address) return undefined;
    const isThere = address.startsWith("/?") || address === "/" || lookUp(address).pattern !== "/";
    return isThere ? address : undefined;
};

export const useEventsThatLead = () =>
    useLayoutEffect(() => {
        const listening = Object.keys(addresses).map((event) =>
            native.listen<Payload>(event, (payload) => {
                const address = addressAfter(event, payload);
                if (address) open(address);
            }),
        );
        listening.forEach((each) => each.catch(reportError));
        return () => listening.forEach((each) => each.then((stop) => stop()).catch(() => {}));
    }, []);
