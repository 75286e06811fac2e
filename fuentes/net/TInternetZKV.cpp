/*
 * Carries out web requests through HttpTransfer and decides where the reply goes: memory, a file,
 * or a partial file that a later call can go on with. The public calls build a transfer with
 * Transfer, give it callbacks that take or supply bytes, and end in Run, which keeps the status
 * and whether another try makes sense. DescargaHTTP_ZKV picks the route for downloads, and
 * DescargaHTTP_ZKV_File repeats it as long as RD_New_Try agrees. The callbacks refer to local
 * variables, so they are valid just until the call that set them returns.
 */
#include "net/TInternetZKV.h"

#include <algorithm>
#include <array>
#include <fstream>

#include "base/Network.h"
#include "base/TMonitorProc.h"
#include "files/TFicheroZKV.h"
#include "files/archives/Zip.h"
#include "files/folders/TFitxUtils.h"
#include "net/TDownloadData.h"
#include "net/http/HttpTransfer.h"

namespace {

constexpr size_t kLongestReplyInMemory = 64 << 20;
constexpr char kTooLong[] = "The server's reply is too long";
constexpr int kMostTries = 3;
constexpr int kPartialContent = 206, kRangeNotSatisfiable = 416;
const std::string kBoundary = "MULTI-PARTS-FORM-DATA-BOUNDARY";

bool CannotSave(const TStringNomFitx& file, const DString& reason, DString& error) {
    error = "Error saving local file ";
    error << file;
    if (reason.strlen()) error << "\n" << reason;
    return false;
}

TStringNomFitx WithSuffix(const TStringNomFitx& file, const char* suffix) {
    TStringNomFitx name = file;
    name.Texto() << suffix;
    return name;
}

// Many hosts keep their files packed, and send them so without being asked. A name that says so stays as it
// is.
bool CameInPackedForm(const HttpTransfer& transfer, const TStringNomFitx& name) {
    const std::string encoding = transfer.Header("content-encoding");
    if (encoding != "gzip" && encoding != "x-gzip") return false;
    const int query = transfer.url.strchr('?');
    // Without the query, since a name such as a.gz?x=1 would hide its extension.
    const TStringNomFitx asked = transfer.url.SubString(0, query < 0 ? INT_MAX : query);
    return std::ranges::none_of(std::array{&name, &asked}, [](const TStringNomFitx* file) {
        return file->es_extension("gz") || file->es_extension("tgz");
    });
}

// Puts the unpacked file in the place of `target`.
bool Unpack(const TStringNomFitx& packed, const TStringNomFitx& target, DString& error) {
    // Unpacked beside the target and moved over it at the end, so an unpacking that fails leaves
    // the target as it was. This also lets `packed` and `target` be the same file, as in
    // RunIntoFile.
    const TStringNomFitx whole = WithSuffix(target, ".unpacked");
    if (Desen_GZ(packed, whole) && TFitxUtils::Move_File(whole, target)) return true;
    TFitxUtils::Delete_File(whole);
    return CannotSave(target, "", error);
}

// What tells the server which version of a file the first part came from.
std::string VersionOf(const HttpTransfer& transfer) {
    const std::string tag = transfer.Header("etag");
    // HTTP doesn't accept a weak tag, one that starts with W/, in If-Range, so the date stands in
    // for it. Without either, the result is empty and no version is stored.
    return tag.empty() || tag.starts_with("W/") ? transfer.Header("last-modified") : tag;
}

// The part of a download that is on the disk already. Its version lies beside it, in NAME.part.version.
class PartialFile {
public:
    explicit PartialFile(const TStringNomFitx& target)
        : name_(WithSuffix(target, ".part")), version_(WithSuffix(name_, ".version")) {}

    // With 1000 bytes on the disk this asks for "Range: bytes=1000-". If-Range makes the server
    // send the whole file instead when its version is no longer the stored one, and Open then
    // starts afresh.
    void AskForTheRest(HttpTransfer& transfer) const {
        transfer.alreadyHere = TFitxUtils::Tamanyo_Archivo_b(name_);
        if (!transfer.alreadyHere) return;
        transfer.headers.push_back("Range: bytes=" + std::to_string(transfer.alreadyHere) + "-");
        std::ifstream stored(version_.c_str());
        if (std::string version; std::getline(stored, version) && !version.empty())
            transfer.headers.push_back("If-Range: " + version);
    }

    // False too for a part that doesn't follow ours.
    bool Write(HttpTransfer& transfer, std::string_view bytes) {
        // Opened at the first piece, because the status and headers that decide between going on
        // and starting afresh aren't known earlier.
        if (!file_.Abierto() && !Open(transfer)) return false;
        failed_ = !file_.PonTokenBin(bytes.data(), bytes.size());
        return !failed_;
    }
    // A part that doesn't fit isn't a failure here: its file was not opened and failed_ stays
    // false, so RunResumable gets as far as asking Misfit().
    bool Close() { return (!file_.Abierto() || file_.CierraEx(true, &reason_)) && !failed_; }
    bool Misfit() const { return misfit_; }
    const TStringNomFitx& Name() const { return name_; }
    const DString& Reason() const { return reason_; }
    void Forget() const {
        TFitxUtils::Delete_File(name_);
        TFitxUtils::Delete_File(version_);
    }

private:
    bool Open(HttpTransfer& transfer) {
        if (transfer.Status() == kPartialContent) {
            // The piece must start exactly where ours ends: after 1000 bytes, "bytes 1000-". The
            // dash keeps 10000 from passing as 1000.
            misfit_ = !transfer.Header("content-range")
                           .starts_with("bytes " + std::to_string(transfer.alreadyHere) + "-");
            if (misfit_) return false;
        } else {
            // Any other status brings the file from its beginning, so the old bytes must be gone
            // before the file is opened for appending. The version goes too, or it could be paired
            // with bytes of another one.
            Forget();
            transfer.alreadyHere = 0;
            if (const std::string version = VersionOf(transfer); !version.empty())
                std::ofstream(version_.c_str()) << version;
        }
        failed_ = !file_.Abre(name_, TFicheroZKV::MF_Append | TFicheroZKV::MF_Binary, &reason_);
        return !failed_;
    }

    TStringNomFitx name_, version_;
    TFicheroZKV file_;
    DString reason_;
    bool failed_ = false, misfit_ = false;
};

// A name within the quotes of a form's header line.
std::string Quoted(std::string_view name) {
    // A quote or line end in the name would end the header early, so they are escaped: a"b becomes
    // "a%22b" with its outer quotes.
    std::string quoted = "\"";
    for (char c : name)
        quoted += c == '"' ? "%22" : c == '\n' ? "%0A" : c == '\r' ? "%0D" : std::string(1, c);
    return quoted + '"';
}

// All of an upload that comes before the file's bytes. Lines end in a single "\n": servers may rely on it.
std::string FormHead(const DString& fields, const DString& fileField, const TStringNomFitx& file) {
    const std::string opening = "--" + kBoundary + "\nContent-Disposition: form-data; name=";
    std::string head;
    for (const auto words : std::views::split(fields.View(), '&')) {
        const std::string_view pair(words.begin(), words.end());
        const size_t equals = pair.find('=');
        // A piece without '=' is left out. The first '=' divides, so a=1=2 is the field a with the
        // value 1=2.
        if (equals == pair.npos) continue;
        head.append(opening + Quoted(pair.substr(0, equals)) + "\n\n").append(pair.substr(equals + 1)) +=
            '\n';
    }
    return head + opening + Quoted(fileField.View()) + "; filename=" + Quoted(file.nom_fitx_ext().View()) +
           "\nContent-Type: application/octet-stream\n\n";
}

}  // namespace

bool TInternetZKV::InitProxy(DString&) { return iPhone_InternetOpen(); }

HttpTransfer TInternetZKV::Transfer(const char* url, TMonitorProc* monitor) const {
    HttpTransfer transfer;
    transfer.url = url;
    transfer.userAgent = userAgent;
    transfer.monitor = monitor;
    return transfer;
}

// Both results are taken on success and failure alike, so `status` and newTry_ describe the last
// transfer.
bool TInternetZKV::Run(HttpTransfer& transfer, DString& error) {
    const bool done = transfer.Run(error);
    status = transfer.Status();
    newTry_ = transfer.WorthAnotherTry();
    return done;
}

bool TInternetZKV::RunIntoMemory(HttpTransfer& transfer, std::string& reply, DString& error) {
    reply.clear();
    transfer.mayBeCompressed = true;
    transfer.receive = [&](std::string_view bytes) {
        // False refuses any more bytes. The piece that crosses the limit is kept, and the reply's
        // size then tells this end from others.
        return reply.append(bytes).size() <= kLongestReplyInMemory;
    };
    if (Run(transfer, error)) return true;
    if (reply.size() > kLongestReplyInMemory) error = kTooLong;
    reply = transfer.ErrorPage();
    return false;
}

bool TInternetZKV::RunIntoText(HttpTransfer& transfer, DString& reply, DString& error) {
    std::string bytes;
    const bool done = RunIntoMemory(transfer, bytes, error);
    reply = bytes.c_str();
    return done;
}

bool TInternetZKV::RunIntoFile(HttpTransfer& transfer, const TStringNomFitx& name, DString& error) {
    TFicheroZKV file;
    DString reason;
    if (!file.Abre(name, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary, &reason))
        return CannotSave(name, reason, error);
    bool written = true;
    long long size = 0;
    transfer.receive = [&](std::string_view bytes) {
        size += std::ssize(bytes);
        // An overlong reply isn't written, and leaves `written` true, so that the error remains
        // kTooLong and doesn't become one about saving.
        return !TooLong(size) && (written = file.PonTokenBin(bytes.data(), bytes.size()));
    };
    const bool received = Run(transfer, error);
    if (TooLong(size)) error = kTooLong;
    const bool saved = file.CierraEx(received, &reason);
    if (!written || (received && !saved)) return CannotSave(name, reason, error);
    return received && (!CameInPackedForm(transfer, name) || Unpack(name, name, error));
}

bool TInternetZKV::RunResumable(HttpTransfer& transfer, const TStringNomFitx& name, DString& error) {
    if (transfer.monitor) transfer.monitor->Process = name.nom_fitx_ext();
    // Copied before the range headers and the callback are added, for a second round that asks for
    // the whole file.
    const HttpTransfer fresh = transfer;
    PartialFile part(name);
    part.AskForTheRest(transfer);
    const bool resumed = transfer.alreadyHere > 0;
    transfer.receive = [&](std::string_view bytes) { return part.Write(transfer, bytes); };
    const bool received = Run(transfer, error) && part.Write(transfer, {});  // an empty file has no piece
    if (!part.Close()) return CannotSave(part.Name(), part.Reason(), error);
    // A 416 means that the server has nothing after our bytes, for instance since the part is
    // already as long as the file. The part is dropped and the download starts over; checking that
    // it is really gone keeps this from repeating without end.
    if (resumed && (part.Misfit() || status == kRangeNotSatisfiable)) {
        part.Forget();
        error = "";
        return !TFitxUtils::Verifica_Existencia_Archivo(part.Name()) &&
               RunResumable(transfer = fresh, name, error);
    }
    if (part.Misfit()) error = "The server sent only a part of the file";
    // What has arrived stays on the disk with its version, for the next call to go on from.
    if (!received) return false;
    if (CameInPackedForm(transfer, name)) {
        const bool unpacked = Unpack(part.Name(), name, error);
        part.Forget();
        return unpacked;
    }
    if (!TFitxUtils::Move_File(part.Name(), name)) {
        error = "Error renaming file from partial: ";
        error << name;
        return false;
    }
    part.Forget();
    return true;
}

bool TInternetZKV::DescargaHTTP_ZKV(const char* url, EDownloadMode mode, DString& text,
                                    const TStringNomFitx& file, DString& error, TMonitorProc* monitor,
                                    DString* suggestedName, DString* mimeType, long long expectedSize) {
    // RunIntoFile can return before Run, when the file can't be opened. A value left from an
    // earlier call would then make RD_New_Try repeat it for nothing.
    newTry_ = false;
    HttpTransfer transfer = Transfer(url, monitor);
    transfer.expectedSize = expectedSize;
    const bool done = mode == ToText   ? RunIntoText(transfer, text, error)
                      : mode == ToFile ? RunIntoFile(transfer, file, error)
                                       : RunResumable(transfer, file, error);
    if (mode != ToText) text = transfer.ErrorPage().c_str();
    if (done && suggestedName) *suggestedName = transfer.SuggestedName();
    if (done && mimeType) *mimeType = transfer.MimeType();
    return done;
}

bool TInternetZKV::DescargaHTTP_ZKV_Str(const char* url, DString& text, DString& error,
                                        TMonitorProc* monitor) {
    return DescargaHTTP_ZKV(url, ToText, text, {}, error, monitor);
}

bool TInternetZKV::DownloadBytes(const char* url, std::string& bytes, DString& error, TMonitorProc* monitor,
                                 DString* mimeType) {
    HttpTransfer transfer = Transfer(url, monitor);
    const bool done = RunIntoMemory(transfer, bytes, error);
    if (mimeType) *mimeType = transfer.MimeType();
    return done;
}

bool TInternetZKV::RD_New_Try(DString& error, int tries, TMonitorProc* monitor) const {
    if (!newTry_ || tries >= kMostTries || TMonitorProc::HayStop(monitor)) return false;
    error = "";
    return true;
}

bool TInternetZKV::DescargaHTTP_ZKV_File(const char* url, const TStringNomFitx& file, DString& error,
                                         TMonitorProc* monitor, DString* suggestedName, DString* mimeType,
                                         bool resumable, DString* text, long long expectedSize) {
    DString unwanted;
    // With `resumable`, a further try goes on from what the previous one left in NAME.part.
    for (int tries = 1;; tries++) {
        if (DescargaHTTP_ZKV(url, resumable ? ToFileResumable : ToFile, text ? *text : unwanted, file, error,
                             monitor, suggestedName, mimeType, expectedSize))
            return true;
        if (!RD_New_Try(error, tries, monitor)) return false;
    }
}

bool TInternetZKV::Post_HTTP_ZKV_Str(const char* url, const char* form, DString& reply, DString& error,
                                     TMonitorProc* monitor) {
    const std::string body = form ? form : "";
    HttpTransfer transfer = Transfer(url, monitor);
    transfer.bodySize = std::ssize(body);
    // Reads by position, so a stretch of the body can be asked for again. The result is false if
    // fewer than `size` bytes remain.
    transfer.readBody = [&](long long position, char* to, size_t size) {
        return body.copy(to, size, position) == size;
    };
    return RunIntoText(transfer, reply, error);
}

bool TInternetZKV::Sube_Fichero_HTTP(const char* url, const TStringNomFitx& name, const DString& fields,
                                     const DString& fileField, DString& reply, DString& error,
                                     TMonitorProc* monitor) {
    constexpr int kReading = TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary;
    TFicheroZKV file;
    if (!file.Abre(name, kReading, &error)) return false;
    const std::string head = FormHead(fields, fileField, name), tail = "\n--" + kBoundary + "--\n";
    const long long fileStart = std::ssize(head), fileEnd = fileStart + file.FileSize64();

    HttpTransfer transfer = Transfer(url, monitor);
    transfer.headers.push_back("Content-Type: multipart/form-data; boundary=" + kBoundary);
    transfer.bodySize = fileEnd + std::ssize(tail);
    // The body is one range of positions: head, file bytes, tail; a request may cross their
    // borders. With a head of 200 bytes and a file of 1000, the file lies at 200 to 1200. Asking
    // for 100 bytes from 150 copies 50 from the head, then reads 50 from the file's start to `to`
    // + 50.
    transfer.readBody = [&](long long from, char* to, size_t size) {
        const long long end = from + static_cast<long long>(size);
        const long long first = std::max(from, fileStart), last = std::min(end, fileEnd);
        if (from < fileStart) head.copy(to, size, from);
        if (const long long start = std::max(from, fileEnd); start < end)
            tail.copy(to + (start - from), end - start, start - fileEnd);
        if (first >= last || file.LeeBytesPos(first - fileStart, to + (first - from), last - first))
            return true;
        TFicheroZKV::ComposeStringError(error, kReading, name);
        return false;
    };
    return RunIntoText(transfer, reply, error);
}

// An empty `file` makes it a text request; otherwise `get` chooses between download and upload.
// For a download into a file, `reply` receives the error page.
bool TInternetZKV::FuncDownloadData(void* record, DString& error, TMonitorProc* monitor) {
    TDownloadData& d = *static_cast<TDownloadData*>(record);
    TInternetZKV client;
    bool done;
    ShowTransferProgress(monitor, 0, -1);  // from now on the wait window lets it be cancelled
    if (!d.file.strlen()) {
        done = d.get ? client.DescargaHTTP_ZKV_Str(d.url, d.reply, error, monitor)
                     : client.Post_HTTP_ZKV_Str(d.url, d.form, d.reply, error, monitor);
    } else if (d.get) {
        done = client.DescargaHTTP_ZKV_File(d.url, d.file, error, monitor, nullptr, &d.mimeType, false,
                                            &d.reply);
    } else {
        done = client.Sube_Fichero_HTTP(d.url, d.file, d.form, d.fileField, d.reply, error, monitor);
        if (!done && !error.strlen()) error = "Error uploading the file.";
    }
    d.status = client.status;
    return done;
}

bool TInternetZKV::Separa_URL(const char* url, DString& host, DString& path) {
    const DString whole = url;
    // Starts at 8 after https, at 7 after http and at 0 without a scheme; the return value
    // compares with 8, the length of the https prefix.
    const int start = IsWebAddress(whole.View()) ? whole.strstr("//") + 2 : 0,
              slash = whole.strchr(start, '/');
    host = whole.SubString(start, slash < 0 ? INT_MAX : slash);
    path = slash < 0 ? DString() : whole.SubString(slash);
    return start == int(std::strlen("https://"));
}

bool TInternetZKV::Fichero_es_404(const TStringNomFitx& name) {
    constexpr long long kLongestErrorPage = 3000;
    if (TFitxUtils::Tamanyo_Archivo_b(name) > kLongestErrorPage) return false;
    TFicheroZKV file;
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary)) return true;
    // Ten bytes, as sizeof counts the closing zero. A shorter file leaves zeros at the end, so the
    // comparisons stay within the text.
    std::string start(sizeof "Error 404", '\0');
    file.ReadUpTo(start.data(), std::ssize(start));
    return start.starts_with("Error 404") || start.starts_with("<!D");
}

bool IsInternetAlvailable(const char* host, DString& error) {
    DString url = IsWebAddress(host) ? "" : "https://", reply;
    if (!TInternetZKV().DescargaHTTP_ZKV_Str(url << host << "/ok.php", reply, error)) return false;
    reply.Saca_Returns_AntesDespues();
    reply.Saca_EspaciosTabs_AntesDespues();
    // The whole trimmed reply must be "ok", so a login page that a network puts in between counts
    // as no access.
    return reply == "ok";
}
