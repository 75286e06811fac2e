/*
 * Takes the parameters out of the launch address and unpacks them into a record: decipher,
 * decompress, parse, then copy the fields. Each step needs the one before, and the first that
 * fails ends the reading.
 */
#include "window/LaunchParameters.h"

#include "files/codecs/Compression.h"
#include "files/codecs/TCryptZKV.h"
#include "files/markup/CJSON.h"
#include "install/BuildRecord.h"
#include "install/Replies.h"
#include "install/SharedSettings.h"
#include "install/Texts.h"

namespace downloader {

namespace {

constexpr int kLongestRecord = 8192;

}  // namespace

DString GetInstallParams(const DString& url) {
    DString address = url;
    // In the second program "varnoinstallwizard2:abc" becomes "varnoinstallwizard:abc", so one
    // GetParam serves both schemes.
    if (const int second = url.strstr(kSecondScheme); kBuild.step == 2 && second >= 0)
        address = DString(kFirstScheme) << url.SubString(second + int(std::strlen(kSecondScheme)));
    return address.GetParam(kFirstScheme, " ");
}

bool LaunchRecord::Read(const DString& parameters, DString& error) {
    // Set beforehand, so that every early return below has its reason.
    error = Text("Txt.MgrComm.Err.ExeData.IncorrectFormat");
    TCryptZKV cipher("TwoFishBase64");
    cipher.Carga_Llave(SharedValue(keys::appkey));
    std::vector<unsigned char> packed;
    if (!cipher.Desencripta(parameters, packed) || packed.empty()) return false;
    // The unpacked record has to fit in this buffer; `length` then cuts the text to what was
    // written.
    std::string text(kLongestRecord, '\0');
    int length = kLongestRecord;
    if (!Desenzipa_MEM_MEM(packed.data(), int(packed.size()), text.data(), length)) return false;
    text.resize(size_t(length));
    CJSON json;
    if (!ParseReply(text.c_str(), json)) return false;

    for (const auto& [key, value] : {std::pair{"sessionId", &sessionId},
                                     {"Idioma", &Idioma},
                                     {"Email", &Email},
                                     {"Pwd", &Pwd},
                                     {"Token", &Token}})
        *value = json.GetObjectValueString(key);
    // The fields are filled by now, so a refused login still leaves the language to the caller.
    loginOK = json.GetObjectValueTrue("loginOK");
    error = loginOK ? DString() : Text("Txt.MgrComm.Err.Login.KO");
    return loginOK;
}

}  // namespace downloader
