/*
 * Fetches the list of track sharing services from the web server and keeps it together with their
 * icons. RequestTrackProviders only queues the request; when the reply comes, the callback checks
 * it, saves it and queues one more download for each icon.
 */
#include "online/TrackProviders.h"

#include "base/TRegistroUsuario.h"
#include "files/folders/TFitxUtils.h"
#include "files/markup/CJSON.h"
#include "formats/FileWork.h"
#include "net/TThreadFileDownload.h"
#include "net/http/HttpTransfer.h"
#include "settings/HostSettings.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/fields/TrackProviderFiles.h"

namespace {

// On the download thread.
void DownloadTrackProvidersIcons(void*, TDownloadData& request, DString&, bool done) {
    CJSON reply;
    const CJSON* outer = done && reply.Parse(request.reply) ? reply.GetObjectItem("TrackProviders") : nullptr;
    const CJSON* providers = outer ? outer->GetObjectItem("Providers") : nullptr;
    // A failed download, a text that isn't JSON and a reply without the list all end here, before
    // anything is written, so the file from last time stays.
    if (!providers) return;
    DString ignored;
    // The reply is saved as it came, not printed anew from the parsed tree.
    SaveFile(TrackProvidersFile(), kWritePlainText, ignored, [&](TFicheroZKV& file) {
        return file.PonTokenBin(request.reply.c_str(), request.reply.strlen());
    });

    for (int i = 0; i < providers->GetArraySize(); i++) {
        const CJSON& provider = *providers->GetArrayItem(i);
        const TStringNomFitx icon = TrackProviderIcon(provider);
        if (icon.strlen() && TFitxUtils::Crea_Carpeta(icon, true))
            TThreadFileDownload::GetInst()->DownLoadFile(icon, provider.GetObjectValueString("Image"), {},
                                                         nullptr, nullptr);
    }
}

}  // namespace

void RequestTrackProviders(const char* host) {
    if (LeadsNowhere(HostOf(HostAddress(host)))) return;
    DString url = HostAddress(host) << "/sharetrack/providers.php?version=" << Version_Programa_100();
    url << "&Device_product=VarnoGPS&lang=" << int(Config->General.num_idioma);
    // No target file is named; the callback takes the text from request.reply.
    TThreadFileDownload::GetInst()->DownLoadFile({}, url, {}, DownloadTrackProvidersIcons, nullptr);
}

void TVolGPS::DownloadTrackProviders() { RequestTrackProviders(TConfig::ServidorWeb()); }
