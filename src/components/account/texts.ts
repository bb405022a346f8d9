// What people read while the app finds out who they are, and while they sign in or set a password.

export const openingTexts = {
  opening: '正在打开 Orvo',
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
  codeUnconfirmed: '没有收到答复，验证码可能已发出。收到短信后直接填写，没有收到请稍后重新获取。',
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
  unconfirmed: '没有收到答复，新密码可能已生效。请先用新密码登录，不行再重新获取验证码。',
  problems: {
    phone: '请输入正确的 11 位手机号。',
    code: '请输入 6 位短信验证码。',
    confirmation: '两次输入的密码不一致。',
    service: '当前安装包未配置账号服务，请更新安装包。',
  },
} as const;

/** The rule for new passwords; older ones may be shorter. */
export const PASSWORD_RULE = '密码须为 8–14 位，包含大写字母、小写字母和数字。';
