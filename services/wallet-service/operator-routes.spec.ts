/*
 * Runs the operator routes on an in-process fastify app and reads the outcome through a member's
 * status.
 */
import fastify from 'fastify';
import { addOperatorRoutes } from './operator-routes';
import { createTestWallet, TestBed } from './testing';

it('shows the messages of the operator in every status, by priority', async () => {
  const bed = new TestBed();
  const [member] = await createTestWallet(bed);
  const app = fastify();
  addOperatorRoutes(app, bed.service);
  const put = (payload: object) => app.inject({ method: 'PUT', url: '/server-messages', payload });
  const [last, first] = [
    { id: 'update', priority: 2, title: 'Update', dismissible: true },
    { id: 'outage', priority: 1, category: 'critical' },
  ];
  // Sent with priority 2 ahead of 1, so the expected order proves that the status sorts them.
  await put([last, first]);
  expect((await member.ask('getStatus', {})).serverMessages).toEqual([first, last]);
  expect(await put([{ title: 'no id' }])).toMatchObject({ statusCode: 400 });
  // An empty list is valid and clears the messages.
  await put([]);
  expect((await member.ask('getStatus', {})).serverMessages).toEqual([]);
  bed.stop();
});
