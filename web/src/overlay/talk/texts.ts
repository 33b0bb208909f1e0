// Failures come as codes or as texts in Chinese; here they are the keys. What has none is of no interest to the player:
// he has left the game, or spoken again.
const zh = {
    again: "请稍后再问一次。",
    questions: {
        not_question: "这个我答不了。可以问我：龙什么时候刷、接不接，线推不推，谁打得过，一套多少伤害，会不会被抓，要不要去支援。",
        question_invalid: "这个我答不了。可以问我：龙什么时候刷、接不接，线推不推，谁打得过，一套多少伤害，会不会被抓，要不要去支援。",
        service_unavailable: "现在答不了问题：服务没有回应。",
        live_client_unavailable: "现在看不到对局的数据，等一下再问我。",
    } as Partial<Record<string, string>>,
    hears: "正在听…",
    reads: "正在识别…",
    troubles: {
        "没有找到可用的麦克风": "没有找到麦克风。",
        "无法读取麦克风列表": "没有找到麦克风。",
        "麦克风无法开始采集": "麦克风无法使用，可能被其他程序占用。",
        "麦克风没有成功开始录音": "麦克风无法使用，可能被其他程序占用。",
        "麦克风恢复失败：麦克风无法开始采集": "麦克风无法使用，可能被其他程序占用。",
        voice_input_busy: "麦克风正在被语音房间使用。",
        "本地语音组件尚未安装": "要和教练说话，请在对局后到设置里下载语音识别。",
        "请先准备本地语音组件": "要和教练说话，请在对局后到设置里下载语音识别。",
        "没有听到清晰的话，请再说一次": "没有听清，请再说一次。",
        recording_too_short: "说得太短，请按住按键把话说完。",
        "本地语音识别启动失败": "语音识别没有启动，请稍后再试。",
        "本地语音识别任务异常结束": "语音识别出错了，请再说一次。",
        "自动听组件下载失败": "自动听还缺一个小组件，下载没有成功。",
        "自动听组件下载中断": "自动听还缺一个小组件，下载没有成功。",
        "自动听组件启动失败": "自动听没有启动，请稍后再试。",
    } as Partial<Record<string, string>>,
};

const en: typeof zh = {
    again: "Ask again in a moment.",
    questions: {
        not_question: "I can't answer that. Ask me when dragon comes or whether to take it, whether to push, whom you can beat, what your combo does, whether you may be ganked, or whether to join a fight.",
        question_invalid: "I can't answer that. Ask me when dragon comes or whether to take it, whether to push, whom you can beat, what your combo does, whether you may be ganked, or whether to join a fight.",
        service_unavailable: "I can't answer questions right now: the service doesn't respond.",
        live_client_unavailable: "I can't see the match right now. Ask me again in a moment.",
    },
    hears: "Listening…",
    reads: "Understanding…",
    troubles: {
        "没有找到可用的麦克风": "No microphone found.",
        "无法读取麦克风列表": "No microphone found.",
        "麦克风无法开始采集": "The microphone can't be used. Another program may have it.",
        "麦克风没有成功开始录音": "The microphone can't be used. Another program may have it.",
        "麦克风恢复失败：麦克风无法开始采集": "The microphone can't be used. Another program may have it.",
        voice_input_busy: "The voice room is using the microphone.",
        "本地语音组件尚未安装": "To talk to the coach, download speech recognition in the settings after the match.",
        "请先准备本地语音组件": "To talk to the coach, download speech recognition in the settings after the match.",
        "没有听到清晰的话，请再说一次": "That wasn't clear. Please say it again.",
        recording_too_short: "That was too short. Hold the key until you have finished.",
        "本地语音识别启动失败": "Speech recognition didn't start. Please try again later.",
        "本地语音识别任务异常结束": "Speech recognition failed. Please say it again.",
        "自动听组件下载失败": "Listening without a key needs a small download, which failed.",
        "自动听组件下载中断": "Listening without a key needs a small download, which failed.",
        "自动听组件启动失败": "Listening without a key didn't start. Please try again later.",
    },
};

export const texts = { zh, en };
