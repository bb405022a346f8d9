import { expect, it } from 'vitest';
import { failureText } from '../../core/failure-text';
import { OrvoRequestError } from './request-errors';

it('shows of a refused call only what was written for people', () => {
  const bodies = [
    '',
    '手机号或密码不正确。',
    'busy',
    '{"error":{"code":"busy","message":"try later"}}',
    '{"error":{"code":"full","message":"空间不足"}}',
    '{"error":"closed","message":"服务维护中"}',
    '<!doctype html><title>登录</title>',
    `请先登录${'。'.repeat(200)}`,
    '\n',
  ];
  expect(bodies.map((body) => failureText(new OrvoRequestError(502, body), '失败'))).toEqual([
    '请求失败：502',
    '请求失败：502 手机号或密码不正确。',
    '请求失败：502 busy',
    '请求失败：502',
    '请求失败：502 空间不足',
    '请求失败：502 服务维护中',
    '请求失败：502',
    '请求失败：502',
    '请求失败：502',
  ]);
  expect(new OrvoRequestError(502, '<p>').message).toBe('请求失败：502 <p>');
});
