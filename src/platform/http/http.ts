export interface HttpRequest {
  method: 'GET' | 'POST';
  url: string;
  headers?: Record<string, string>;
  /** Sent as JSON, but the fields of a form as one. */
  data?: object;
}

/** Why a request failed. */
export class HttpError extends Error {
  /**
   * @param status 0 if there was no answer.
   * @param error what the answer said: a record, or a text.
   */
  constructor(
    readonly status: number,
    readonly error: unknown,
  ) {
    super(status ? `The request was answered by ${status}` : 'The request got no answer');
  }
}

/** In ms: as long as the wallet service is waited for. */
const TIMEOUT = 100_000;

/** Gives the body of the answer: what its JSON says or, if it is none, its text. */
export async function sendRequest({ url, data, ...request }: HttpRequest): Promise<unknown> {
  const body = data instanceof URLSearchParams ? data : data && JSON.stringify(data);
  const signal = AbortSignal.timeout(TIMEOUT);
  const response = await fetch(url, { ...request, body, signal }).catch(giveUp);
  const answer = parse(await response.text().catch(giveUp));
  if (!response.ok) throw new HttpError(response.status, answer);
  return answer;
}

/** For services that answer by records. In their place, the login page of a network may answer. */
export async function requestRecord(request: HttpRequest): Promise<object> {
  const answer = await sendRequest(request);
  if (answer && typeof answer === 'object') return answer;
  throw new Error('The service gave no readable answer');
}

/** Goes past the page, so that a service need not allow the page's origin. */
export async function sendNativeRequest({
  headers,
  params,
  data: body,
  ...request
}: HttpRequest & { params?: Record<string, string> }): Promise<unknown> {
  const { CapacitorHttp } = await import('@capacitor/core');
  const response = await CapacitorHttp.request({
    ...request,
    params: params ?? {},
    data: body instanceof URLSearchParams ? body.toString() : body,
    headers: { 'Content-Type': 'application/json', ...headers },
    connectTimeout: TIMEOUT,
    readTimeout: TIMEOUT,
  }).catch(giveUp);
  const data: unknown = response.data;
  const answer = typeof data === 'string' ? parse(data) : data;
  if (response.status < 200 || response.status > 299) throw new HttpError(response.status, answer);
  return answer;
}

function giveUp(cause: Error): never {
  throw new HttpError(0, cause.message);
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
