export const shellTexts = {
  back: '返回',
  tabs: { home: '会话', profile: '我的' },
  notFound: {
    title: '未找到页面',
    heading: '这个页面不属于 Orvo 移动端。',
    body: '当前 App 主要围绕远程会话、设备连接和控制链路来构建。',
    link: '返回会话页',
  },
  opening: '正在打开这个页面…',
  missing: { title: '暂时无法打开这个页面', details: '请检查网络后重试。', retry: '重试' },
  startFailure: {
    title: '暂时无法打开 Orvo',
    details: '请重新加载。已保存的内容还在。',
    reload: '重新加载',
  },
  gate: {
    reading: '正在读取电脑选择…',
    unreadable: '电脑选择暂时无法读取',
    readAgain: '重试读取',
    install: '请先安装 Orvo 电脑端',
    installDetails: '手机端是电脑端的遥控器，请在电脑上安装并登录同一账号。',
    choose: '请选择要连接的电脑',
    chooseDetails: '只连接你明确选择的电脑，已有选择会在下次打开时恢复。',
  },
} as const;
