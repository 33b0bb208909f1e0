import "./settings.css";
import type { ComponentType } from "preact";
import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { type PageProps, type SettingsGroup, settingsGroups } from "../../main/area";
import { areas } from "../../main/areas";
import { companionWindow } from "../../shared/companion";
import { Guard, Link, Page, State } from "../../shared/parts";
import { GroupContext, SearchContext } from "../../shared/parts/controls";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { debugTools } from "./debug_tools";
import { meantBy } from "./search_words";
import * as texts from "./texts";

const filesOf = (group: SettingsGroup) => areas.flatMap(({ settings }) => settings?.[group] ?? []);
const groupsWithRows = settingsGroups.filter((group) => filesOf(group).length > 0);

const useGroups = () => {
    const { value: isTester = false } = useSource(debugTools, ({ allowed }) => allowed);
    const { value: hasCompanion = false } = useSource(companionWindow, ({ enabled }) => enabled);
    const isHidden: Partial<Record<SettingsGroup, boolean>> = { testers: !isTester, companion: !hasCompanion };
    return groupsWithRows.filter((group) => !isHidden[group]);
};

type Rows = Partial<Record<SettingsGroup, ComponentType[]>>;

/** The rows of the groups, once they are loaded. */
const useRows = (wanted: readonly SettingsGroup[]) => {
    const [rows, setRows] = useState<Rows>({});
    const [failed, setFailed] = useState(false);
    const load = () => {
        setFailed(false);
        for (const group of wanted)
            if (!rows[group])
                Promise.all(filesOf(group).map((file) => file())).then(
                    (files) => setRows((now) => ({ ...now, [group]: files.map((file) => file.default) })),
                    (error) => (reportError(error), setFailed(true)),
                );
    };
    useLayoutEffect(load, [wanted.join()]);
    return { rows, failed, load };
};

const Group = ({ name, rows, titled }: { name: string; rows: readonly ComponentType[]; titled: boolean }) => (
    <section class="settings-group">
        {titled && <h2>{name}</h2>}
        <GroupContext.Provider value={name}>
            {rows.map((Rows) => (
                <Guard>
                    <Rows />
                </Guard>
            ))}
        </GroupContext.Provider>
    </section>
);

/** One group at a time, or what the player searches for in all of them. */
export default ({ group }: PageProps) => {
    const t = useTexts(texts);
    const [search, setSearch] = useState("");
    const field = useRef<HTMLInputElement>(null);
    const groups = useGroups();
    const open = groups.find((known) => known === group) ?? groups[0]!;
    const searched = search.trim().toLowerCase();
    const shown = searched ? groups : [open];
    const { rows, failed, load } = useRows(shown);
    const isLoading = shown.some((each) => !rows[each]);

    useLayoutEffect(() => {
        const press = (event: KeyboardEvent) => {
            if (!event.ctrlKey || event.key.toLowerCase() !== "f") return;
            event.preventDefault();
            field.current!.select();
        };
        addEventListener("keydown", press);
        return () => removeEventListener("keydown", press);
    }, []);
    useLayoutEffect(() => setSearch(""), [group]);
    const leaveSearch = (event: KeyboardEvent) => {
        if (event.key !== "Escape" || !search) return;
        event.preventDefault();
        event.stopPropagation();
        setSearch("");
    };

    return (
        <Page title={t.title} layout="list">
            <nav class="settings-groups" onKeyDown={leaveSearch}>
                <input
                    ref={field}
                    type="search"
                    class="field"
                    placeholder={t.search}
                    aria-label={t.search}
                    value={search}
                    onInput={(event) => setSearch(event.currentTarget.value)}
                />
                {groups.map((each) => (
                    <Link to={`/settings/${each}`} current={!searched && each === open}>
                        {t.groups[each]}
                    </Link>
                ))}
            </nav>
            <div class="settings-rows" onKeyDown={leaveSearch}>
                <SearchContext.Provider value={{ search: searched, meant: meantBy(searched) }}>
                    {shown.map((each) => rows[each] && <Group key={each} name={t.groups[each]} rows={rows[each]} titled={searched !== ""} />)}
                </SearchContext.Provider>
                {isLoading && !failed && <State kind="loading" />}
                {searched && !isLoading && <State kind="empty" text={t.nothingFound(search.trim())} />}
                {failed && <State kind="failed" action={{ text: t.tryAgain, do: load }} />}
            </div>
        </Page>
    );
};
