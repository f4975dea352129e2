/**
 * Changes to the iOS project: the phone hears only the app's own page. Capacitor itself hears every
 * frame, also those that show the pages of others, and puts the names in a call into a script of the
 * app's page.
 */
export const HEAR_ONLY_THE_APP: [string | RegExp, string][] = [
  ['import Capacitor\n', '$&import WebKit\n'],
  ['= CAPBridgeViewController()', '= AppViewController()'],
  [
    /$/,
    `
class AppViewController: CAPBridgeViewController {
    // The page isn't loaded yet.
    override func capacitorDidLoad() {
        guard let webView, let bridge, let capacitor = webView.navigationDelegate as? WKScriptMessageHandler else {
            fatalError("Capacitor hears the app in another way than before")
        }
        let messages = AppMessages(from: bridge.config.serverURL, to: capacitor)
        let controller = webView.configuration.userContentController
        controller.removeAllScriptMessageHandlers()
        controller.add(messages, name: "bridge")
    }
}

private class AppMessages: NSObject, WKScriptMessageHandler {
    private let appURL: URL
    private weak var capacitor: WKScriptMessageHandler?

    init(from appURL: URL, to capacitor: WKScriptMessageHandler) {
        self.appURL = appURL
        self.capacitor = capacitor
    }

    func userContentController(_ controller: WKUserContentController, didReceive message: WKScriptMessage) {
        let frame = message.frameInfo
        let isApp = frame.isMainFrame
            && frame.securityOrigin.protocol == appURL.scheme
            && frame.securityOrigin.host == appURL.host
        guard isApp, let call = message.body as? [String: Any] else { return }
        // The answer names them within a script.
        for name in ["callbackId", "pluginId", "methodName", "service", "action"] {
            guard let value = call[name] else { continue }
            guard let text = value as? String, text.range(of: "^[A-Za-z0-9_.-]*\\\\z", options: .regularExpression) != nil else { return }
        }
        capacitor?.userContentController(controller, didReceive: message)
    }
}
`,
  ],
];
