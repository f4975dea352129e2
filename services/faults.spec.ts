/*
 * Sends requests to a fastify app through `inject`, with no port opened, and checks how a fault
 * changes what a client gets. The one route counts its calls and answers with the count, so the
 * number in a later answer tells whether an earlier request did its work. Each test sets its
 * faults first and then pays, since the hooks look for a fault at each request.
 */
import fastify from 'fastify';
import { Faults } from './faults';

/**
 * Gives each test an app, a count and a `Faults` of its own, so no fault or number carries over.
 * `faults` can be set after `attach`, because its hooks read the list anew for each request.
 */
function service() {
  const app = fastify();
  const faults = new Faults();
  faults.attach(app);
  let writes = 0;
  app.post('/pay', () => Promise.resolve({ writes: ++writes }));
  // Gives the body as raw text, so the tests compare exactly what was sent, including the `{}`
  // that stands for a fault without a body.
  const pay = async () => {
    const { statusCode, body } = await app.inject({ method: 'POST', url: '/pay' });
    return [statusCode, body];
  };
  return { faults, pay };
}

it('answers in place of the service, as often as told', async () => {
  const { faults, pay } = service();
  // `times` falls from 2 to 1 at the first request and to 0 at the second, which still meets the
  // fault while it is taken off the list. Neither reaches the route, so the third request is the
  // first one counted.
  faults.set({ path: 'pay', status: 403, times: 2 });
  expect(await pay()).toEqual([403, '{}']);
  expect(await pay()).toEqual([403, '{}']);
  expect(await pay()).toEqual([200, '{"writes":1}']);
});

it('loses the answer to work that was done', async () => {
  const { faults, pay } = service();
  faults.set({ status: 502, body: 'Bad gateway', afterWork: true, times: 1 });
  expect(await pay()).toEqual([502, 'Bad gateway']);
  // The count is already 2, since the route ran for the first request too, and only its answer was
  // replaced in `onSend`.
  expect(await pay()).toEqual([200, '{"writes":2}']);
});

it('does its work later, when everyone has given it up', async () => {
  const { faults, pay } = service();
  faults.set({ status: 504, workDelay: 20 });
  expect(await pay()).toEqual([504, '{}']);
  // Real time has to pass here: the late request starts 20 ms after the first was answered, and
  // the rest of the 100 ms leaves it room to finish.
  await new Promise((resolve) => setTimeout(resolve, 100));
  // This fault has no `times`, so it would meet the next request as well. Clearing it lets the
  // count through: 1 from the late work, 2 from this request.
  faults.set();
  expect(await pay()).toEqual([200, '{"writes":2}']);
});

it('leaves other requests alone', async () => {
  const { faults, pay } = service();
  // `/pay` does not contain `/status`, so no fault is taken and the request goes its normal way.
  faults.set({ path: '/status', status: 500 });
  expect(await pay()).toEqual([200, '{"writes":1}']);
});
