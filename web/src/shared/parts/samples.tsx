import type { ComponentChildren } from "preact";
import { useState } from "preact/hooks";
import { never, refused, type Samples } from "../../../gallery/sample";
import { Failure } from "../call";
import { source } from "../source";
import { currentLocale } from "../texts";
import {
    ask, Await, Bars, Button, Choice, Choices, Form, Light, LinkToShare, List, Notice, Picture, Player, Result, Row,
    Section, Slider, State, Stepper, Switch, Table, TimeChart, Video,
} from "./index";

// Texts of samples, in both languages
const say = (zh: string, en: string) => (currentLocale() === "en-US" ? en : zh);

const champions = () => [
    { id: 103, name: say("阿狸", "Ahri") },
    { id: 61, name: say("奥莉安娜", "Orianna") },
    { id: 711, name: say("薇古丝", "Vex") },
    { id: 99, name: say("拉克丝", "Lux") },
];

const Two = ({ children }: { children: ComponentChildren }) => <div class="sample-columns">{children}</div>;

const Controls = () => {
    const [on, setOn] = useState(true);
    const [value, setValue] = useState(60);
    return (
        <>
            <Row label={say("语音提醒", "Spoken reminders")} note={say("开始对局后生效", "From the next match on")}>
                <Switch on={on} change={setOn} />
            </Row>
            <Row label={say("已关闭", "Switched off")} failed={new Failure("file_locked")}>
                <Switch on={false} change={setOn} />
            </Row>
            <Row label={say("音量", "Volume")} failed={new Failure("disk_full")}>
                <Slider value={value} change={setValue} />
            </Row>
            <Row group label={say("界面大小", "Interface size")}>
                <Stepper value={value} step={10} from={50} to={200} change={setValue} />
            </Row>
            <Row group label={say("语言", "Language")}>
                <Choice label="" value="a" options={{ a: "中文", b: "English" } as Record<string, string>} change={() => {}} />
            </Row>
            <Row group label={say("位置", "Roles")}>
                <Choices label="" options={{ a: say("上单", "Top"), b: say("打野", "Jungle"), c: say("中路", "Mid") }} chosen={(role) => role !== "b"} change={() => {}} />
            </Row>
        </>
    );
};

const lane = (size: number) => Array.from({ length: 40 }, (_, minute) => [minute * 45, size * Math.sin(minute / 6) * minute] as const);

const Broken = (): never => {
    throw new Error("a fault in one section");
};

const list = source<string[]>({ ask: "sample_list" });
const awaited = () => (
    <Section title={say("最近对局", "Latest matches")}>
        <Await of={list} empty={say("还没有对局。", "No matches yet.")}>
            {(names) => <p>{names.join()}</p>}
        </Await>
    </Section>
);

export default {
    controls: { show: Controls },
    buttons: {
        show: () => (
            <menu class="sample-row">
                <Button main do={() => {}}>{say("看复盘", "Open review")}</Button>
                <Button do={() => {}}>{say("取消", "Cancel")}</Button>
                <Button danger do={() => {}}>{say("删除", "Delete")}</Button>
                <Button disabled do={() => {}}>{say("现在不行", "Not now")}</Button>
            </menu>
        ),
    },
    notices: {
        show: () => (
            <div class="sample-stack">
                <Notice tone="info" text={say("新版本已经准备好。", "A new version is ready.")} action={{ text: say("重新打开", "Reopen"), do: () => {} }} dismiss={() => {}} />
                <Notice tone="warning" text={say("磁盘空间只够再录两局。", "There is room for two more recordings.")} />
                <Notice tone="bad" text={say("教练看不到这局游戏。", "The coach can't see this match.")} />
            </div>
        ),
    },
    players: {
        show: () => (
            <Two>
                <List
                    items={champions()}
                    selected={61}
                    open={() => {}}
                    row={(champion) => (
                        <div key={champion.id} class="sample-row">
                            <Result win={champion.id !== 61} />
                            <Player champion={champion} role={say("中路", "Mid")} />
                            <Player small champion={champions()[3]!} />
                        </div>
                    )}
                />
                <div class="sample-stack">
                    <Player champion={champions()[0]!} name="Lindenwald #2207" role={say("中路", "Mid")} rank={say("白金 II", "Platinum II")} />
                    <div class="sample-row">
                        {([24, 28, 32, 40, 64] as const).map((size) => <Picture of="champion" id={1} name="Ahri" size={size} />)}
                        <Picture of="player" id={1} name="晚风" />
                    </div>
                    <div class="sample-row">
                        <Light tone="go">{say("可以打", "Fight")}</Light>
                        <Light tone="prepare">{say("准备", "Prepare")}</Light>
                        <Light tone="danger">{say("危险", "Danger")}</Light>
                        <Light tone="stable">{say("稳定", "Stable")}</Light>
                        <Light tone="muted">{say("未知", "Unknown")}</Light>
                    </div>
                </div>
            </Two>
        ),
    },
    pictures: {
        answers: {
            assets_resolve_champion_icon: ({ payload }: { payload: { championId: number } }) => ({
                localUrl: payload.championId === 1001 ? new URL("../mark.svg", import.meta.url).href : "/missing.png",
            }),
        },
        show: () => (
            <div class="sample-row">
                <Picture of="champion" id={1001} name="Ahri" size={64} />
                <Picture of="champion" id={1002} name="Ahri" size={64} />
            </div>
        ),
    },
    table: {
        show: () => (
            <Table
                rows={champions()}
                columns={[
                    { name: say("英雄", "Champion"), of: ({ name }) => name },
                    { name: say("对局", "Matches"), number: true, of: ({ id }) => id },
                ]}
            />
        ),
    },
    charts: {
        show: () => (
            <Two>
                <TimeChart
                    length={1860}
                    at={754}
                    marks={[410, 980]}
                    open={() => {}}
                    lines={[
                        { name: say("经济差", "Gold"), tone: "accent", points: lane(90) },
                        { name: say("对手", "Opponent"), tone: "soft", points: lane(-40) },
                    ]}
                />
                <div class="sample-stack">
                    <Bars bars={[{ name: say("上路", "Top"), value: 2 }, { name: say("中路", "Mid"), value: 5 }, { name: say("下路", "Bot"), value: 3 }]} />
                    <Form won={Array.from("10110011011010111010", (letter) => letter === "1")} />
                </div>
            </Two>
        ),
    },
    "link to share": { show: () => <LinkToShare url="https://share.example/room/7KQ2" /> },
    "video that can't be played": { show: () => <Video url="/missing.mp4" /> },
    states: {
        show: () => (
            <>
                <State kind="loading" />
                <State kind="failed" action={{ text: say("重试", "Try again"), do: () => {} }} />
                <State kind="signed-out" />
                <State kind="client-closed" />
                <State kind="empty" />
            </>
        ),
    },
    "source loading": { show: awaited, answers: { sample_list: never } },
    "source failed": { show: awaited, answers: { sample_list: refused("disk_full") } },
    "source signed out": { show: awaited, answers: { sample_list: { success: false, error: "auth_required" } } },
    "source without client": { show: awaited, answers: { sample_list: refused("lcu_not_connected") } },
    "source empty": { show: awaited, answers: { sample_list: [] } },
    "source there": { show: awaited, answers: { sample_list: ["Ahri"] } },
    question: {
        show: () => <p />,
        after: () => {
            void ask({ title: say("删除这段录像？", "Delete this recording?"), text: say("之后无法恢复。", "It can't be brought back."), yes: say("删除", "Delete"), danger: true });
        },
    },
    "broken section": {
        error: "a fault in one section",
        show: () => (
            <Section title={say("最近对局", "Latest matches")}>
                <Broken />
            </Section>
        ),
    },
} satisfies Samples;
