import { render } from "preact";
import { call } from "../shared/call";
import type { Role } from "../shared/champion_pool";
import { useLocale } from "../shared/hooks";
import { native } from "../shared/native";
import { championPool, saveHeroes } from "../shared/saved_pool";
import { useSource } from "../shared/source";
import type { Locale } from "../shared/texts";
import { PoolPanel, type Update } from "./pool";
import "./pool.css";

// What can't be done shows: the pool stays as it was.
const update: Update = (change) => void call("bp_pool_update", change).catch(reportError);
const save = (role: Role, heroes: number[]) => void saveHeroes(role, heroes).catch(reportError);

const openPage = () => void call("bp_pool_upgrade").catch(reportError);
const drag = () => void native.window.startDragging().catch(reportError);

const Window = ({ first }: { first: Locale }) => {
    useLocale(first);
    const { value } = useSource(championPool);
    return value?.enabled ? <PoolPanel pool={value} update={update} save={save} drag={drag} openPage={openPage} /> : null;
};

/** The window may not ask for the player's language, so its address tells it. */
export const showPool = (asked: URLSearchParams) =>
    render(<Window first={asked.get("locale") === "en-US" ? "en-US" : "zh-CN"} />, document.body);
