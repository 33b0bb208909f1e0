import { useState } from "preact/hooks";
import { call, Failure } from "../../shared/call";
import { championKey } from "../../shared/champion_keys";
import { championName } from "../../shared/champions";
import { type Selection, selectionNow } from "../../shared/champion_select";
import { wordsFor } from "../../shared/errors";
import { Button, Failed, Light, Section, State } from "../../shared/parts";
import { useAddress } from "../../shared/router";
import { sources, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import "./matches.css";
import * as buildTexts from "./build_texts";
import { Equipment } from "./equipment";
import * as texts from "./texts";
import { roleName } from "./words";

interface Items {
    ids?: number[];
    items?: { item_id?: number; id?: number }[];
}
/** What the program writes into the client is in here; nothing else of a build is known. */
interface Build {
    recommended_setup?: {
        runes?: { import_client_data?: { selectedPerkIds?: number[]; subStyleId?: number } } | null;
        summoner_spells?: unknown;
        starter_items?: Items | null;
    } | null;
    recommended_build?: Partial<Record<"boots" | "core_build" | "last_item_build", Items | null>> | null;
}

const idsOf = (from?: Items | null) => from?.ids ?? from?.items?.flatMap(({ item_id, id }) => item_id ?? id ?? []) ?? [];
const equipmentOf = ({ recommended_setup: setup, recommended_build: items }: Build) => {
    const { selectedPerkIds: [keystone] = [], subStyleId } = setup?.runes?.import_client_data ?? {};
    return {
        runes: [keystone, subStyleId].filter((id) => id !== undefined),
        items: [setup?.starter_items, items?.boots, items?.core_build, items?.last_item_build].flatMap(idsOf),
    };
};

const buildFor = sources<string, { entry: { builds?: Build[] | null } }>((request) => ({
    ask: "ranked_get_build_by_hero",
    args: { payload: JSON.parse(request) },
}));

type Step = keyof typeof buildTexts.zh.steps;
interface StepResult {
    success: boolean;
    error?: string | null;
}
type Results = Partial<Record<Step, StepResult>>;

const steps: readonly Step[] = ["perks", "itemSet", "summonerSpells"];

/** Which of the steps a build has something for. */
const offered = ({ recommended_setup: setup, recommended_build: items }: Build): Record<Step, boolean> => ({
    perks: !!setup?.runes,
    itemSet: !!items || !!setup?.starter_items,
    summonerSpells: !!setup?.summoner_spells,
});

const Offer = ({ selection, build }: { selection: Selection; build: Build }) => {
    const t = useTexts(buildTexts);
    const [busy, setBusy] = useState(false);
    const [results, setResults] = useState<Results>({});
    const [failure, setFailure] = useState<Failure>();
    const apply = offered(build);
    const names = steps.filter((step) => apply[step]).map((step) => t.steps[step]);

    const set = async () => {
        setBusy(true);
        setFailure(undefined);
        setResults({});
        const { championId, championKey } = selection;
        const payload = { championId, championKey, apply, recommendedSetup: build.recommended_setup, recommendedBuild: build.recommended_build };
        try {
            setResults((await call<{ results: Results }>("lcu_apply_bp_recommendation_config", { payload })).results);
        } catch (error) {
            // When all steps have failed, each says why.
            const { results = {} } = ((error as Failure).answer ?? {}) as { results?: Results };
            if (Object.keys(results).length) setResults(results);
            else setFailure(error as Failure);
        } finally {
            setBusy(false);
        }
    };
    return (
        <>
            <Button main disabled={busy} do={set}>
                {t.set(...names)}
            </Button>
            {failure && <p class="failed">{wordsFor(failure, t.errors)}</p>}
            <div role="status">
                {steps.map((step) => {
                    const result = results[step];
                    if (!result) return null;
                    const why = !result.success && (t.errors[result.error ?? ""] ?? t.refused);
                    return (
                        <Light tone={result.success ? "go" : "danger"}>
                            {t.outcome(t.steps[step], why || t.done)}
                        </Light>
                    );
                })}
            </div>
        </>
    );
};

/** `isChosen`: only then does the client take it. */
const BuildFor = ({ selection, isChosen }: { selection: Selection; isChosen: boolean }) => {
    const t = useTexts(buildTexts);
    const { championKey: heroKey, role, enemyKey: enemyHero } = selection;
    const { value, failure, again } = useSource(buildFor(JSON.stringify({ heroKey, role, enemyHero })));
    const build = value?.entry.builds?.[0];
    if (build && Object.values(offered(build)).some(Boolean))
        return (
            <div class="build">
                <Equipment of={equipmentOf(build)} />
                {isChosen ? <Offer selection={selection} build={build} /> : <small>{t.notChosen}</small>}
            </div>
        );
    if (failure) return <Failed failure={failure} again={again} errors={t.errors} />;
    return value ? <State kind="empty" text={t.errors.ranked_build_not_found} /> : <State kind="loading" />;
};

const Champion = ({ selection, isChosen }: { selection: Selection; isChosen: boolean }) => {
    const words = useTexts(texts);
    const name = championName(selection.championId, selection.championName || selection.championKey);
    return (
        <Section title={name} note={roleName(selection.role, words)}>
            <BuildFor key={selection.championId} selection={selection} isChosen={isChosen} />
        </Section>
    );
};

/** One of those that the program suggests, once the player has clicked him there. */
const useAskedFor = (role = ""): Selection | undefined => {
    const championId = Number(new URLSearchParams(useAddress().split("?")[1]).get("champion"));
    const key = championKey(championId);
    return key ? { championId, championKey: key, championName: "", role, enemyKey: "" } : undefined;
};

/** In champion select: runes, items and summoner spells by one button, once the champion is certain. */
export default () => {
    const t = useTexts(buildTexts);
    const { value, again } = useSource(selectionNow, ({ authRequired, bpSelection, bp }) => ({ authRequired, bpSelection, role: bp?.analysis.bp.role }));
    const asked = useAskedFor(value?.role);
    if (value?.authRequired)
        return (
            <Section title={t.title}>
                <Failed failure={new Failure("auth_required")} again={again} />
            </Section>
        );
    const selection = value?.bpSelection;
    return (
        <>
            {value && asked && asked.championId !== selection?.championId && <Champion selection={asked} isChosen={false} />}
            {selection && <Champion selection={selection} isChosen />}
        </>
    );
};
