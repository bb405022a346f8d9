// What a user can do when the provider of a model refuses.
interface Presentation {
  readonly title: string;
  readonly body: string;
}

const UNKNOWN = '无法确认失败的提供商，请重试并查看原始报文。';

export function providerErrorPresentation(type: string, providerId = ''): Presentation {
  const isAuth = type === 'provider_auth';
  if (providerId === 'dedide') {
    return isAuth
      ? { title: 'Orvo AI 凭证失效', body: '请重试；如果持续失败，请重新登录 Orvo。' }
      : { title: 'Orvo AI 用量受限', body: '平台模型用量受限，请等待恢复后重试。' };
  }
  if (providerId.trim() !== '') {
    return isAuth
      ? { title: '第三方模型密钥失效', body: '请在「设置 → 提供商」检查该提供商的密钥。' }
      : {
          title: '第三方模型用量限制',
          body: '这是第三方提供商的上游用量限制，与 Orvo AI 额度无关。已配置账号池时可切换池内账号；也可等用量恢复后重试。',
        };
  }
  if (type === 'credits_required') return { title: '模型请求失败', body: UNKNOWN };
  return { title: isAuth ? '模型认证失败' : '模型用量受限', body: UNKNOWN };
}
