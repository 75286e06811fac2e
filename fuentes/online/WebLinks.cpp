#include "online/WebLinks.h"

#include <filesystem>

#include "base/UrlSchemes.h"
#include "elements/TElementoGPS.h"
#include "elements/filetypes/FileTypes.h"
#include "files/folders/SafePaths.h"
#include "net/http/HttpTransfer.h"
#include "settings/HostSettings.h"

namespace {

DString WithoutQuery(const DString& address) {
    const int end = address.strchrs(1, "?#");
    return end < 0 ? address : address.SubString(0, end);
}

WebLink ScriptLink(DString text) {
    if (text.strlen() > 2 && text.View().ends_with('/')) text = text.SubString(0, text.strlen() - 1);
    text.Sustituye("%26", ";");
    text.Sustituye("%20", " ");
    text.Sustituye("%22", "\"");
    return {WebLink::Script, text};
}

DString Statements(DString query) {
    query.Sustituye("&", ";");
    query.Sustituye("%26", ";");
    query.Sustituye("%22", "\"");
    return query.strlen() ? query << ";\r\n" : query;
}

TTipoObjetoGPS KindOf(const DString& file) { return TipoExtension(file, OBJ_None, TA_None, true); }

bool LiesBelow(const DString& path, const DString& folder) {
    std::error_code pathError, folderError;
    const std::string real = std::filesystem::weakly_canonical(path.c_str(), pathError);
    const std::string inside = std::filesystem::weakly_canonical(folder.c_str(), folderError) / "";
    return !pathError && !folderError && real.starts_with(inside);
}

}  // namespace

WebLink WebLink::Read(const DString& address, const DString& target) {
    for (const auto& [text, prefix] : {std::pair(&target, "vgps="), std::pair(&address, "vgps://")})
        if (text->View().starts_with(prefix)) return ScriptLink(text->SubString(int(std::strlen(prefix))));
    if (address.View().starts_with("varnoinstallwizard:")) return {Downloader, address};

    const bool local = IsFileAddress(address.View());
    const DString bare = WithoutQuery(address), file = local ? PathOf(bare) : bare;
    if (!local && (!IsWebAddress(address.View()) || bare.Cuenta_Caracter('/') < 3)) return {};
    if (const TStringNomFitx page = file; local && page.es_extension("hvgs")) {  // it has to be filled first
        DString wanted = page.nom_fitx_ext() << address.SubString(bare.strlen());
        wanted.Sustituye("\\", "\\\\");
        wanted.Sustituye("'", "\\'");
        return {Script, DString("VarnoGPS.OpenWebPage('$(VarnoGPSData)/web/") << wanted << "');"};
    }
    const TTipoObjetoGPS kind = KindOf(file);
    if (kind == OBJ_Script)
        return {ScriptFile, file,
                address[bare.strlen()] == '?' ? Statements(address.SubString(bare.strlen() + 1)) : ""};
    if (kind == OBJ_None || kind == OBJ_Photo || kind == OBJ_TextFile) return {};
    return {File, local ? file : address};
}

bool WebLink::RunsSomething() const {
    if (kind != File) return kind != Page;
    const TTipoObjetoGPS file = KindOf(IsWebAddress(text.View()) ? WithoutQuery(text) : text);
    return file == OBJ_Script || file == OBJ_MapCreation || file == OBJ_Quality || file == OBJ_Workspace;
}

DString WithSmallScheme(const DString& link) {
    std::string scheme(link.View().substr(0, link.View().find(':')));
    std::ranges::transform(scheme, scheme.begin(), [](unsigned char c) { return std::tolower(c); });
    const DString small = DString(scheme.c_str()) << link.SubString(int(scheme.size()));
    return HasScheme(small.View()) ? small : link;
}

DString PlainMail(const DString& link) {
    constexpr std::string_view kKept[] = {"to", "subject", "body"};
    std::string plain(link.View().substr(link.View().find(':') + 1));
    std::erase_if(plain, [](unsigned char c) { return c < ' '; });  // desktops read it line by line
    std::string_view rest = plain;
    std::string mail = "mailto:";
    const auto next = [&](const char* ends) {
        const std::string_view part = rest.substr(0, rest.find_first_of(ends));
        rest.remove_prefix(std::min(part.size() + 1, rest.size()));
        return part;
    };
    mail += next("?&");
    for (char before = '?'; !rest.empty();) {
        const std::string_view part = next("&");
        std::string name(part.substr(0, part.find('=')));
        std::ranges::transform(name, name.begin(), [](unsigned char c) { return std::tolower(c); });
        if (std::ranges::find(kKept, name) == std::end(kKept)) continue;
        (mail += std::exchange(before, '&')) += part;
    }
    return mail.c_str();
}

DString LinkOf(const TElementoGPS& element, const DString& link) {
    const TElementoGPS* const file = element.GetPersistentElem();
    if (!file || !file->nombre.Path_Absoluto() || !IsFileReference(link.View())) return link;
    // As the file is called, or as a page would have it: "my%20hut.html#way".
    const DString name = WithoutQuery(link), place = link.SubString(name.strlen());
    const std::pair<DString, DString> readings[] = {
        {link, ""}, {name, place}, {PathOf(DString(kFileScheme.data()) << name), place}};
    TStringNomFitx beside, found;
    for (const auto& [path, rest] : readings) {
        beside = path;
        beside.Arregla_dir_carac();
        beside.Set_Path_del_Fitx(file->nombre);
        if (FindInAnyCase(beside, found)) return PageAddress(found) << rest;
    }
    return PageAddress(beside);
}

TStringNomFitx WebFolder() {
    TStringNomFitx folder = "web";
    folder.Set_Path_AppData();
    return folder;
}

bool IsTrustedPage(const DString& address) {
    if (IsFileAddress(address.View())) {
        const DString path = PathOf(WithoutQuery(address));
        return LiesBelow(path, WebFolder()) ||
               LiesBelow(path, TStringNomFitx(TStringNomFitx::Ret_Path_Exe()) << "web");
    }
    const auto isOf = [&](HostSetting host) {
        const DString maker = HostAddress(host) << "/";
        return maker.View().starts_with("https://") && !Dstrncmpi(address, maker, maker.strlen());
    };
    return isOf(HOST_Web) || isOf(HOST_Hal);
}

DString PageAddress(const DString& page) {
    if (page.strstr("://") >= 0) return page;
    DString path = page;
    path.Codifica_String_url(true, true);
    return DString("file://") << path;
}
