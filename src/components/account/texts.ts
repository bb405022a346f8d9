// What people read while the app finds out who they are, and while they sign in or set a password.

export const openingTexts = {
  failed: '暂时无法打开 Orvo',
  details: '本地数据暂时未能读取，请重试。',
  readAgain: '重新读取',
  readAgainSpoken: '重新读取本地数据',
} as const;

export const signInTexts = {
  slogan: '手机是壳，电脑是脑',
  modes: [
    { value: 'password', label: '密码登录' },
    { value: 'code', label: '验证码登录' },
    { value: 'qr', label: '扫码登录' },
  ],
  phone: '手机号',
  phoneHint: '请输入 11 位手机号',
  password: '密码',
  passwordHint: '请输入登录密码',
  showPassword: '显示密码',
  hidePassword: '隐藏密码',
  code: '验证码',
  codeSpoken: '6 位短信验证码',
  sendCode: '获取验证码',
  resendIn: (seconds: number) => `${seconds}s 后重发`,
  codeSent: (maskedPhone: string) => `验证码已发送至 ${maskedPhone}`,
  reset: '设置 / 忘记密码',
  agree: '我已阅读并同意',
  and: '与',
  agreements: [
    { link: '《用户协议》', title: '用户协议', message: '请前往 Orvo 官网查看完整《用户协议》。' },
    { link: '《隐私政策》', title: '隐私政策', message: '请前往 Orvo 官网查看完整《隐私政策》。' },
  ],
  submit: '登 录',
  submitSpoken: '登录',
  submitting: '登录中…',
  passwordSet: '密码已设置，请使用新密码登录。',
  problems: {
    phone: '请输入 11 位手机号',
    password: '密码至少 6 位',
    code: '请输入 6 位验证码',
    agreement: '请先勾选并同意《用户协议》与《隐私政策》',
    service: '当前环境的 Orvo 账号服务地址未配置',
  },
} as const;

export const qrLoginTexts = {
  box: '扫码登录状态',
  guide: '将取景框对准电脑上的二维码',
  place: '打开 Orvo 电脑端 → 设置 → 移动端',
  scanned: '扫描成功',
  confirmSpoken: '确认登录',
  scannedAt: (time: string) => `扫描时间 ${time}`,
  computer: 'Orvo 电脑端',
  online: '在线',
  confirm: '确认登录此手机',
  confirming: '确认中…',
  cancel: '取消',
  expired: '二维码已过期',
  expiredDetails: '请在电脑端重新生成二维码\n后再次扫码',
  scanAgain: '重新扫码',
  deniedSpoken: '无相机权限',
  denied: '无法使用相机',
  deniedDetails: '请在系统设置中允许 Orvo 访问相机\n或改用其他方式登录',
  toPassword: '去密码登录',
  tryAgain: '重新尝试',
  notACode: '不是 Orvo 登录二维码，请扫描电脑端「设置 > 移动端」中的登录码',
  gone: '二维码已过期，请在电脑上重新生成',
  changed: '二维码状态已变化，请重新扫码',
  scannedTooOften: '操作过于频繁，请稍后再扫',
  notScanned: '扫码失败，请重试',
  confirmedTooOften: '操作过于频繁，请稍后再试',
  notConfirmed: '确认登录失败，请重试',
  signingIn: '已确认，正在登录…',
  notSignedIn: '扫码登录失败，请重试',
} as const;

export const passwordResetTexts = {
  title: '设置 / 重置密码',
  explanation: '验证码登录注册的账号可以在这里设置密码。请先验证手机号；不需要连接电脑。',
  phone: '手机号',
  phoneSpoken: '设置密码的手机号',
  sendCode: '获取设置密码验证码',
  code: '短信验证码',
  codeSpoken: '设置密码的短信验证码',
  newPassword: '新密码',
  confirmation: '再次输入新密码',
  confirmationSpoken: '确认新密码',
  confirm: '确认设置密码',
  cancel: '返回登录',
  codeSent: '设置密码的验证码已发送，请查看短信。',
  problems: {
    phone: '请输入正确的 11 位手机号。',
    code: '请输入 6 位短信验证码。',
    confirmation: '两次输入的密码不一致。',
    service: '当前安装包未配置账号服务，请更新安装包。',
  },
} as const;

/** The rule for new passwords; older ones may be shorter. */
export const PASSWORD_RULE = '密码须为 8–14 位，包含大写字母、小写字母和数字。';

export const deactivateTexts = {
  title: '注销账号',
  explanation: '注销后账号将进入 7 天冷静期，到期后账号数据将被删除且不可恢复。\n冷静期内如需撤销，请联系客服。',
  phone: '验证手机号',
  noPhone: '未绑定手机号',
  code: '短信验证码',
  sendCode: '发送验证码',
  sendAgain: '重新发送',
  codeSent: '验证码已发送，请查收短信',
  codeNotSent: '验证码发送失败',
  cancel: '取消',
  confirm: '确认注销',
  failed: '注销申请失败，请重试',
  done: {
    title: '注销申请已提交',
    message: '账号将进入 7 天冷静期，到期后账号数据将被删除。冷静期内如需撤销，请联系客服。',
  },
  understood: '知道了',
} as const;
