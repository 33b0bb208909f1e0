import type { RecordingState } from "./state";

export const zh = {
    title: "录制",
    paused: "已暂停",
    change: "设置",
    states: {
        recording: "正在录制",
        telemetry_only: "正在记录对局数据，没有视频",
        idle: "已就绪",
        waiting_for_match_confirmation: "等待对局开始",
        waiting_for_identity: "等待识别你的账号",
        telemetry_waiting_for_supported_map: "等待识别地图",
        auth_required: "登录后才会录制",
        disabled: "已关闭",
        broken: "录制出了问题",
    } satisfies Record<RecordingState, string>,
};
export const en: typeof zh = {
    title: "Recording",
    paused: "Paused",
    change: "Settings",
    states: {
        recording: "Recording",
        telemetry_only: "Keeps the match's data, no video",
        idle: "Ready",
        waiting_for_match_confirmation: "Waiting for the match",
        waiting_for_identity: "Waiting to know who plays",
        telemetry_waiting_for_supported_map: "Waiting to know the map",
        auth_required: "Sign in to record",
        disabled: "Off",
        broken: "Recording isn't working",
    },
};
