const STORE = 'values';

/**
 * The browser's large store. A value that it has taken is on the disk, also if the browser is killed
 * the next moment: localStorage gets there seconds later only.
 */
export class Database {
  private connection!: IDBDatabase;
  private reading?: IDBObjectStore;

  /** Comes before everything else. */
  async open(): Promise<void> {
    const request = indexedDB.open('fernwick', 1);
    request.onupgradeneeded = () => request.result.createObjectStore(STORE);
    this.connection = await resultOf(request);
  }

  get<T>(key: string): Promise<T | undefined> {
    return resultOf(this.read().get(key) as IDBRequest<T | undefined>);
  }

  set(key: string, value: unknown): Promise<void> {
    return this.write((store) => store.put(value, key));
  }

  remove(key: string): Promise<void> {
    return this.write((store) => store.delete(key));
  }

  /** What is asked for at once shares a transaction: at the start, that's many values of each wallet. */
  private read(): IDBObjectStore {
    if (!this.reading) queueMicrotask(() => (this.reading = undefined));
    return (this.reading ??= this.connection.transaction(STORE).objectStore(STORE));
  }

  private write(change: (store: IDBObjectStore) => void): Promise<void> {
    return new Promise((resolve, reject) => {
      const transaction = this.connection.transaction(STORE, 'readwrite', { durability: 'strict' });
      transaction.oncomplete = () => resolve();
      transaction.onabort = () => reject(transaction.error ?? new Error('The store is closed'));
      change(transaction.objectStore(STORE));
      // Said at once, so that the value is stored even if the tab is closed right after the call.
      transaction.commit();
    });
  }
}

function resultOf<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error ?? new Error('The store gave no answer'));
  });
}
