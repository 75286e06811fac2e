#include "online/remote/RemotePicture.h"

#include "base/threads/TProcesosLentos.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "net/TThreadFileDownload.h"

RemotePicture::RemotePicture() = default;

RemotePicture::~RemotePicture() {
    if (owner_) TThreadFileDownload::GetInst()->Cancel(this);
}

bool RemotePicture::Show(const TStringNomFitx& file, std::unique_ptr<TDibIGyMask>& place) {
    auto picture = std::make_unique<TDibIGyMask>();
    DString error;
    if (!TFitxUtils::Verifica_Existencia_Archivo(file) || !picture->Lee(file, error)) return false;
    place = std::move(picture);
    shown_ = place.get();
    return true;
}

void RemotePicture::Fetch(TElementoGPS& owner, const DString& address, const DString& cacheName) {
    const std::string_view path = address.View().substr(0, address.View().find('?'));
    const TStringNomFitx name = PlainFileName(path);
    if (owner_ || path.empty() || name.es_extension("gif")) return;
    owner_ = std::make_shared<TElementoGPS*>(&owner);
    if (cacheName.strlen()) {
        DString flat = DString(cacheName) << "." << name.extension();
        flat.Sustituye('/', '_');
        flat.Sustituye('\\', '_');
        cache_ = "providers";
        cache_.Set_Path_Temp();
        cache_ << PlainFileName(flat.View());
        Show(cache_, cached_);
    }
    TThreadFileDownload::GetInst()->DownLoadFile(GestorArchivosTemporales.Nuevo(name.extension().c_str()),
                                                 address, {}, FuncEndDownloadImage, this);
}

void RemotePicture::FuncEndDownloadImage(void* picture, TDownloadData& request, DString&, bool done) {
    auto& self = *static_cast<RemotePicture*>(picture);
    done = done && self.Show(request.file, self.fresh_);
    if (done && self.cache_.strlen() && TFitxUtils::Crea_Carpeta(self.cache_, true))
        TFitxUtils::Copy_File(request.file, self.cache_);
    GestorArchivosTemporales.Fin(request.file);
    if (!done || !TProcesosLentosCB::Publish) return;
    TProcesosLentosCB::Publish([known = std::weak_ptr(self.owner_)] {
        if (const auto owner = known.lock()) (*owner)->Post_DatosModificados(*owner);
    });
}
