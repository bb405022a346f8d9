// Ideas for somebody who does not know yet what to write. A tap puts the whole request into the composer.
import type { Random } from '../../../lib/random';
import { random as systemRandom } from '../../platform/random';

export interface HomeStarter {
  readonly label: string;
  readonly tip: string;
  readonly value: string;
}

/** What to build, its core that has to run first, and how its interface and its play with others are checked. */
const build = (idea: string, core: string, rest = '再搭建界面') =>
  `帮我开发一个Orvo 原生应用：${idea}。先用 orvo ext 创建脚手架，并向我问清全部需求；接着在 cli 里跑通核心逻辑（${core}）；${rest}；最后按 Orvo 的流程发布到应用市场。`;
const CHECKED = '再搭建界面，并在 debug 模式下逐屏核对';
const TOGETHER = '再搭建界面，并用多个「测试分身」验证联机';

const HOME_STARTERS: readonly HomeStarter[] = [
  {
    label: '开发一个 Orvo 原生应用',
    tip: 'Orvo 技巧：orvo ext 脚手架 → cli 先通逻辑 → 再搭 UI → debug 核对 → 发布',
    value:
      '帮我开发一个Orvo 原生应用。先问我想做什么样的应用，再按 Orvo 的流程来：用 orvo ext 创建脚手架（自带完整的开发规范），和我确认需求，先在 cli 里跑通业务逻辑，再搭建界面，在 debug 模式下核对界面与逻辑是否一致，最后发布到应用市场。',
  },
  {
    label: '用 Orvo Debug 全面调试界面',
    tip: 'Orvo 技巧：debug 模式逐屏核对界面与业务逻辑是否一致',
    value:
      '用 Orvo Debug 帮我全面调试一个应用的界面。先问我是哪个应用、哪一屏，再逐项检查布局、交互和数据流；每个可疑的地方都先和我确认，然后修复并重新核对，直到界面与业务逻辑完全一致，最后告诉我改了哪些地方。',
  },
  {
    label: '把应用发布到应用市场',
    tip: 'Orvo 技巧：发布前 cli 跑通完整链路，联机类先「测试分身」多开验证',
    value:
      '帮我把一个应用发布到 Orvo 应用市场。先问我是哪个应用，补全名称、图标和简介，再用 cli 跑通完整链路（联机类应用先用多个「测试分身」验证），然后按 Orvo 的流程发布，并说明审核要多久、以后怎样更新版本。',
  },
  {
    label: '做个量化交易策略平台?',
    tip: 'Orvo 技巧：数据拉取与回测先在 cli 跑通，再做图表界面',
    value: build('量化交易策略平台，能拉取行情、编写策略、回测并画出收益曲线', '数据拉取与回测'),
  },
  {
    label: '来个多人生存 2D 游戏?',
    tip: 'Orvo 技巧：联机状态同步用「测试分身」多开验证',
    value: build('多人生存 2D 游戏，有共享地图、采集、昼夜变化，可以合作或对战', '房间与状态同步', TOGETHER),
  },
  {
    label: '搓一把多人斗地主?',
    tip: 'Orvo 技巧：牌局规则先在 cli 跑通，界面只做呈现',
    value: build('三人联机斗地主，包括叫地主、出牌规则和计分', '发牌与胜负判定', TOGETHER),
  },
  {
    label: '做个会记事的 AI 陪聊?',
    tip: 'Orvo 技巧：多轮对话先在 cli 接模型跑通，再做聊天界面',
    value: build('AI 陪伴聊天，可以设定人设，并记得我们聊过的内容', '接入模型的多轮对话与记忆'),
  },
  {
    label: '做个多人实时聊天室?',
    tip: 'Orvo 技巧：房间与消息同步先 cli 联通，再多开验证',
    value: build('多人实时聊天室，有房间、历史消息和在线成员', '房间与消息同步', TOGETHER),
  },
  {
    label: '开一桌多人德州扑克?',
    tip: 'Orvo 技巧：下注状态机先 cli 跑通，联机用测试分身验证',
    value: build('多人德州扑克，包括发牌、下注、比牌和筹码结算', '发牌、下注与比牌', TOGETHER),
  },
  {
    label: '打通 Unreal / 3ds Max / PS?',
    tip: 'Orvo 技巧：桌面软件接口（Python/脚本）先 cli 打通再做 UI',
    value: build('桌面设计助手，通过各自的脚本接口操作 Unreal、3ds Max 和 Photoshop，能执行命令、批处理和自动导出', '各软件的接口'),
  },
  {
    label: '做个自动化构建任务?',
    tip: 'Orvo 技巧：任务引擎与触发器先 cli 跑通，再做管理界面',
    value: build('自动化构建工具，能编排任务流程，按时间或事件触发，并保留运行日志和结果', '任务引擎与触发器', CHECKED),
  },
  {
    label: '做个短剧生成器?',
    tip: 'Orvo 技巧：多模型流水线（脚本/图/音/视频）先 cli 串联',
    value: build('短剧生成器，从主题写出分镜脚本，再生成画面、配音和短视频', '脚本、图、音、视频的流水线', CHECKED),
  },
];

let last = -1;

/** Never the same one twice in a row. */
export function pickHomeSubtitle(random: Random = systemRandom): HomeStarter {
  const drawn = Math.floor(random() * HOME_STARTERS.length);
  last = drawn === last ? (drawn + 1) % HOME_STARTERS.length : drawn;
  return HOME_STARTERS[last] as HomeStarter;
}
