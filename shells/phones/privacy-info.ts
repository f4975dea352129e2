/** What Apple wants to know: the app reads when its own files were changed, and tracks nobody. */
export const PRIVACY_INFO = `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
	<key>NSPrivacyTracking</key>
	<false/>
	<key>NSPrivacyTrackingDomains</key>
	<array/>
	<key>NSPrivacyCollectedDataTypes</key>
	<array/>
	<key>NSPrivacyAccessedAPITypes</key>
	<array>
		<dict>
			<key>NSPrivacyAccessedAPIType</key>
			<string>NSPrivacyAccessedAPICategoryFileTimestamp</string>
			<key>NSPrivacyAccessedAPITypeReasons</key>
			<array>
				<string>C617.1</string>
			</array>
		</dict>
	</array>
</dict>
</plist>
`;

const FILE = 'FE21A7000000000000000001 /* PrivacyInfo.xcprivacy */';
const RESOURCE = 'FE21A7000000000000000002 /* PrivacyInfo.xcprivacy in Resources */';

/** Changes to the Xcode project that put the file into the app. */
export const LIST_PRIVACY_INFO: [string | RegExp, string][] = [
  [
    '/* End PBXBuildFile section */',
    `\t\t${RESOURCE} = {isa = PBXBuildFile; fileRef = ${FILE}; };\n$&`,
  ],
  [
    '/* End PBXFileReference section */',
    `\t\t${FILE} = {isa = PBXFileReference; lastKnownFileType = text.xml; path = PrivacyInfo.xcprivacy; sourceTree = "<group>"; };\n$&`,
  ],
  // The folder App, and what is copied from it into the app.
  [/(\n\t+)\w+ \/\* Info\.plist \*\/,/, `$&$1${FILE},`],
  [/(\n\t+)\w+ \/\* config\.xml in Resources \*\/,/, `$&$1${RESOURCE},`],
];
