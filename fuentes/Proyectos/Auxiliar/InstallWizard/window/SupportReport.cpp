/*
 * Prepares what support receives after an error, and shortens the log at the end of a run. ZipLogs
 * packs the current and the former log, SupportMail writes error and products as plain text, and
 * PurgeFile rewrites the same log with its last lines only.
 */
#include "window/SupportReport.h"

#include <filesystem>
#include <fstream>
#include <sstream>

#include "files/archives/Zip.h"
#include "files/folders/TFitxUtils.h"
#include "install/Texts.h"

namespace downloader {

namespace {

constexpr char kLog[] = "varnogps.log", kFormerLog[] = "varnogps.OLD", kArchive[] = "varnogpslogs.zip";
constexpr size_t kLongestMail = 20000;  // a mail program takes it as an argument

TStringNomFitx OfTheProgram(const char* name) {
    TStringNomFitx file(name);
    file.Set_Path_AppData();
    return file;
}

}  // namespace

TStringNomFitx ZipLogs(const TStringNomFitx& folder) {
    VectorS<DString> names;
    VectorS<TStringNomFitx> files;
    for (const char* name : {kLog, kFormerLog})
        if (const TStringNomFitx file = OfTheProgram(name); TFitxUtils::Verifica_Existencia_Archivo(file)) {
            names.Anyade(DString(name));
            files.Anyade(file);
        }
    TStringNomFitx archive = folder;
    archive << kArchive;
    // Checked from left to right: nothing is packed without the folder or without at least one
    // log.
    const bool zipped = TFitxUtils::Verifica_Existencia_Carpeta(folder, true) && files.Numero() &&
                        Enzipa(archive, names, files);
    return zipped ? archive : OfTheProgram(kLog);
}

std::string SupportMail(const DString& error, const std::vector<TProduct>& products) {
    const std::string rule(132, '_');
    std::ostringstream mail;
    mail << "\r\n"
         << Text("Txt.MgrComm.Er.Mail.Send.Mail.Header_User_Comments").c_str() << "\r\n"
         << rule << "\r\n\r\n\r\n\r\n\r\n\r\n"
         << rule << "\r\n\r\n\r\nError:" << error.c_str() << "\r\n";
    for (const TProduct& product : products) {
        mail << "\r\nname:" << product.name.c_str() << "\r\ndescription:" << product.description.c_str()
             << "\r\n\r\n";
        // Without a "?" find gives npos, and substr then keeps the whole address.
        for (const TProductLink& link : product.links)
            mail << "\turl:" << link.url.View().substr(0, link.url.View().find('?'))
                 << "\r\n\tinstallPath:" << link.installPath.c_str() << "\r\n\tname:" << link.name.c_str()
                 << "\r\n\tfileName:" << link.fileName.c_str() << "\r\n\toptional:" << link.optional
                 << "\r\n\tdownload:" << link.toDownload << "\r\n\toverwrite:" << link.toInstall
                 << "\r\n\tsize:" << link.size << "\r\n\t\r\n";
    }
    std::string text = mail.str();
    // Cut at the last line break within the limit, so that no line is left half. There is always
    // one, as the text begins with it.
    if (text.size() > kLongestMail) text.resize(text.rfind("\r\n", kLongestMail));
    return text;
}

bool PurgeFile(int lines) {
    const std::string file = OfTheProgram(kLog).c_str();
    std::ifstream in(file, std::ios::binary);
    const std::string text((std::istreambuf_iterator<char>(in)), {});
    size_t start = text.size();
    // Walks back one line break per round, and one more for the break that ends the last line.
    // With lines = 2, "a\nb\nc\n" gives the positions 5, 3 and 1, and "b\nc\n" is kept from
    // position 2 on.
    for (int i = 0; i <= lines && start != text.npos; i++)
        start = start ? text.rfind('\n', start - 1) : text.npos;
    // The log has no more lines than asked for and isn't rewritten; the result only tells whether
    // it could be opened.
    if (start == text.npos) return in.good() || in.eof();
    std::ofstream out(file, std::ios::binary | std::ios::trunc);
    out << std::string_view(text).substr(start + 1);
    return out.good();
}

}  // namespace downloader
