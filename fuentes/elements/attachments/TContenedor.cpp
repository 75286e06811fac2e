/*
 * Keeps the files attached to an element, finds the one to show or play, and tells when a
 * proximity warning is due. Most searches take the first file in `fitxers` that passes a test, so
 * the order of the files decides between equals. Some trust the stored kind, which SmellFile
 * settles when it isn't known yet, and others the extension of the name. Warnings are used up from
 * the front of `avisos`, which therefore has to be sorted with the farthest first.
 */
#include "elements/attachments/TContenedor.h"

#include <algorithm>
#include <filesystem>

#include "drawing/symbols/TCacheBMP.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "settings/TConfig.h"

namespace {

constexpr const char *kSounds = "wav;ogg;vwav", *kPrograms = "exe", *kObjects3D = "3di;3ds";

// The answer points at the container's own file, so it mustn't be kept once that file is removed.
// The test gets a file it may change, which F_Busca_Foto uses.
template <class Test>
TFitxCont* First(VectorP<TFitxCont>& files, Test test) {
    for (TFitxCont& file : files)
        if (test(file)) return &file;
    return nullptr;
}

TStringNomFitx PathOf(const TFitxCont* file) { return file ? file->nombre : TStringNomFitx(); }

bool IsLogo(const TFitxCont& file) {
    return file.tipo_fitx == TipoCont_Logo || file.tipo_fitx == TipoCont_Logo_Grande;
}

// The setting splits the names by letter order: with "m", "bell.wav" passes and "zebra.wav"
// doesn't, nor does a name equal to the limit. Without a limit, having a name is enough.
bool OrdersBeforeSilentAlarm(const TFitxCont& file) {
    const DString limit = Config->TiempoReal.AlarmWithoutAsk.d_str();
    return !limit.strlen() ? file.nombre.strlen() > 0 : Dstrcmpi(limit, file.nombre.nom_fitx_ext()) > 0;
}

// When a folder was moved whole, with the file and what it names by "/old/walks/photos/hut.jpg", the end of
// that path still holds below one of the file's folders. A bare name may be another camera's.
bool FindMovedAlong(const TStringNomFitx& file, std::string_view old, TStringNomFitx& path) {
    namespace fs = std::filesystem;
    // With an error code, a folder that can't be read counts as a miss instead of throwing.
    std::error_code none;
    // Goes from the nearest folder upwards, and in each from the longest end of the old path to
    // the shortest. For "/new/walks/day.gpx" and the path above, it tries
    // "/new/walks/walks/photos/hut.jpg", then finds "/new/walks/photos/hut.jpg". An end has to
    // keep a folder, so "/hut.jpg" isn't tried. The end starts with a slash, hence `+=`: with `/=`
    // it would replace the folder.
    for (fs::path above = fs::path(file.View()).parent_path(); above.has_relative_path();
         above = above.parent_path())
        for (size_t at = 0; (at = old.find('/', at + 1)) != old.npos && old.find('/', at + 1) != old.npos;)
            if (fs::path there = above; fs::is_regular_file(there += old.substr(at), none)) {
                path = there.c_str();
                return true;
            }
    return false;
}

// The symbols match whatever the extension: a lost "bridge.jpg" or "bridge.wav" isn't to become an icon.
bool MayBeSymbol(const TStringNomFitx& path) {
    return !path.extension().strlen() || path.es_extension("bmp") || path.es_extension("png") ||
           path.es_extension("vbmp");
}

bool FindAmongProgramFiles(TStringNomFitx& path) {
    if (MayBeSymbol(path)) {
        const TDibIGyMask* symbol = CacheBMP->Carga_DIB_searching(path, false);
        // A symbol may come without a file name; the answer is still true, but `path` stays as it
        // was.
        if (symbol && symbol->nom_fitx.strlen()) path = symbol->nom_fitx;
        return symbol;
    }
    if (path.es_extension("3di") || path.es_extension("3ds"))
        return Config->symbols3DFolder.strlen() &&
               Busca_Archivo_Carpetas(Config->symbols3DFolder, path.nom_fitx_ext(), path);
    // Just a bare "bell.wav" can mean a sound of the program; "trip/bell.wav" names a folder of
    // its own and is refused.
    if (!path.es_extension("wav") || path.npath().strlen()) return false;
    TStringNomFitx sound = path;
    return sound.Set_Path_ExeD("symbols/sounds") && FindInAnyCase(sound, path);
}

}  // namespace

// The words of a voice pack lie inside a tar archive, so "voices/es.tar/left.wav" counts, but
// "es.tar" itself doesn't.
bool IsNavigationSound(const TStringNomFitx& file) {
    return file.View().find(".tar/") != std::string_view::npos;
}

TContenedor::TContenedor(TElementoGPS* owner) : TElementoGPS(OBJ_Attachments, owner) {}
TContenedor::~TContenedor() = default;

TContenedor& TContenedor::operator=(const TContenedor& other) {
    // Assigning to itself would otherwise empty the list before it is copied.
    if (this == &other) return *this;
    fitxers.Vacia();
    for (const TFitxCont& file : other.fitxers) *Anyade_Archivo({}, nullptr, TipoCont_Default) = file;
    avisos = other.avisos;
    nombre_principal = other.nombre_principal;
    // Without extensions in the other one, the pointer has to end up null, since null is what
    // stands for none.
    extensiones.reset();
    if (other.extensiones) {
        extensiones = std::make_unique<VectorP<TExtensionGPXcont>>(other.extensiones->Numero(), 3);
        for (const TExtensionGPXcont& extension : *other.extensiones)
            extensiones->Anyade(extension.CloneNew());
    }
    return *this;
}

// ---- Files

TFitxCont* TContenedor::Anyade_Archivo(const TStringNomFitx& name, const char* comment, ETiposFitxCont kind) {
    // `fitxers` owns the file from here on; callers may fill it in through the pointer, but not
    // delete it.
    auto* file = new TFitxCont(this, padre);
    file->nombre = name;
    file->comentario = comment;
    file->tipo_fitx = kind;
    fitxers.Anyade(file);
    return file;
}

bool TContenedor::Elimina_Tipo(ETiposFitxCont kind) {
    const int before = fitxers.Numero();
    // Backwards, so that a removal doesn't shift the files still to be looked at.
    for (int i = before; i-- > 0;)
        if (fitxers.Existe(i) && fitxers[i].tipo_fitx == kind) fitxers.Elimina(i);
    return fitxers.Numero() < before;
}

void TContenedor::SmellFile() {
    for (TFitxCont& file : fitxers)
        if (file.tipo_fitx == TipoCont_Default || file.tipo_fitx == TipoCont_Logo_Unknown) file.SmellFile();
}

void TContenedor::VerificaPathSymbols(TStringNomFitx& path) { FindAgain(path); }

bool TContenedor::FindAgain(TStringNomFitx& path) {
    if (path.View().starts_with("http://") || path.View().starts_with("https://")) return true;
    if (!path.strlen()) return false;
    // Macros are expanded in a copy; the search among the program's files at the end gets `path`,
    // not this copy.
    TStringNomFitx real = path;
    Config->Decodifica_MacrosVarnoGPS(real);
    if (real.Path_Absoluto() && TFitxUtils::Verifica_Existencia_Archivo(real)) {
        path = real;
        return true;
    }
    if (const TElementoGPS* file = GetPersistentElem(); file && file->nombre.Path_Absoluto()) {
        if (real.Path_Absoluto() && FindMovedAlong(file->nombre, real.View(), path)) return true;
        // An absolute path that fails is cut to its bare name, while a relative "photos/hut.jpg"
        // keeps its folder below that of the owner's file.
        TStringNomFitx beside = real.Path_Absoluto() ? TStringNomFitx(real.nom_fitx_ext()) : real;
        beside.Set_Path_del_Fitx(file->nombre);
        if (FindInAnyCase(beside, path)) return true;
    }
    return FindAmongProgramFiles(path);
}

// ---- Searches

TFitxCont* TContenedor::F_Busca_Fichero(const TStringNomFitx& name) {
    return First(fitxers, [&](const TFitxCont& file) { return file.nombre == name; });
}

TFitxCont* TContenedor::F_Busca_Extension(const char* extensions) {
    if (!fitxers.Numero()) return nullptr;
    const DString text = extensions;
    const TPalabrasStr list(text, ";");
    // The extensions make the outer loop: with "ogg;wav", a "b.ogg" is found before an "a.wav"
    // that was attached earlier.
    for (int i = 0; i < list.Numero; i++)
        if (auto* found =
                First(fitxers, [&](const TFitxCont& file) { return file.nombre.es_extension(list[i]); }))
            return found;
    return nullptr;
}

// A "jpg" wins by its name, without a look at the kinds. Otherwise the unsettled files are smelled
// one by one up to the first photo, so later ones may stay unsettled.
TFitxCont* TContenedor::F_Busca_Foto() {
    if (TFitxCont* jpeg = F_Busca_Extension("jpg")) return jpeg;
    return First(fitxers, [](TFitxCont& file) {
        if (file.tipo_fitx == TipoCont_Default) file.SmellFile();
        return file.tipo_fitx == TipoCont_Foto;
    });
}

TFitxCont* TContenedor::F_Busca_Tipo(ETiposFitxCont kind, bool proximity) {
    if (proximity && ya_ejecutado) return nullptr;
    const auto ofKind = [&](const TFitxCont& file) {
        return file.tipo_fitx == kind && (!proximity || OrdersBeforeSilentAlarm(file));
    };
    if (TFitxCont* found = First(fitxers, ofKind)) return found;
    switch (kind) {
        case TipoCont_Sonido:
            return F_Busca_Extension(kSounds);
        case TipoCont_Foto:
            return F_Busca_Extension("jpg;bmp;gif;png");
        case TipoCont_Exe:
            return F_Busca_Extension(kPrograms);
        case TipoCont_Icono3D:
            return F_Busca_Extension(kObjects3D);
        case TipoCont_Video:
            return F_Busca_Extension("avi;wmv;mpg;mpeg;asf;vob");
        case TipoCont_Logo_Grande:
            // With no file marked as the large logo, the first bmp serves, unless it is marked as
            // the small one.
            return First(fitxers, [](const TFitxCont& file) {
                return file.tipo_fitx != TipoCont_Logo && file.nombre.es_extension("bmp");
            });
        // For other kinds, the small logo among them, the stored kind alone counts.
        default:
            return nullptr;
    }
}

TFitxCont* TContenedor::F_Busca_Unico_Para_Play() {
    TFitxCont* only = nullptr;
    // The exchange stores this file and hands back the one before it. The first file gives null
    // and the loop goes on; a second gives the first, and the answer is null because the choice is
    // no longer clear.
    for (TFitxCont& file : fitxers)
        if (!IsLogo(file) && std::exchange(only, &file)) return nullptr;
    return only;
}

TStringNomFitx TContenedor::Busca_Extension(const char* extensions) {
    return PathOf(F_Busca_Extension(extensions));
}

TStringNomFitx TContenedor::Busca(EAccionesFitxCont action) {
    return PathOf(First(fitxers, [&](const TFitxCont& file) { return file.EsAccion(action); }));
}

// Photos and the large logo apart, the extension alone decides here, so a "talk.wav" is found as a
// sound whatever its stored kind. A kind that isn't in the table gives an empty name.
TStringNomFitx TContenedor::Busca_Tipo(ETiposFitxCont kind) {
    static constexpr std::pair<ETiposFitxCont, const char*> kByExtension[] = {
        {TipoCont_Sonido, kSounds},
        {TipoCont_Exe, kPrograms},
        {TipoCont_Icono3D, kObjects3D},
        {TipoCont_Externo, "htm;html;doc;psw;pxl;mp3;pdf;exe"},
        {TipoCont_Video, "avi;wmv;mpg;mpeg;asf;vob;mp4"},
        {TipoCont_Texto, "txt"},
        {TipoCont_Html, "htm;html;xhtml"},
    };
    if (kind == TipoCont_Foto) return PathOf(F_Busca_Foto());
    if (kind == TipoCont_Logo_Grande) return PathOf(F_Busca_Tipo(kind, false));
    for (const auto& [listed, extensions] : kByExtension)
        if (listed == kind) return Busca_Extension(extensions);
    return {};
}

bool TContenedor::Hay_Tipo_Diferente_Para_Play(ETiposFitxCont kind) const {
    for (const TFitxCont& file : fitxers)
        if (file.tipo_fitx != TipoCont_Logo && file.tipo_fitx != kind) return true;
    return false;
}

DString TContenedor::Descripcion() const {
    DString text;
    for (const TFitxCont& file : fitxers) {
        text.AddCommaSical(", ");
        text << file.nombre.nom_fitx_ext();
    }
    return text;
}

DString TContenedor::ComentarioF() const {
    for (const TFitxCont& file : fitxers)
        if (file.comentario.strlen()) return file.comentario;
    return {};
}

DString TContenedor::Comentario() const {
    const DString comment = ComentarioF();
    return comment.strlen() ? comment : Descripcion();
}

// ---- Warnings

bool TContenedor::Avisar_Proximidad(float& distance, bool& told, float speed) {
    constexpr float kLeastMargin = 5, kStillAhead = 8;  // metres
    const bool speedKnown = speed >= 0;
    // Half a second of travel, but at least 5 m: 10 m at 20 m/s, 5 m at 4 m/s.
    const float margin = speedKnown ? std::max(speed / 2, kLeastMargin) : 0;
    // Warnings come some seconds early, the last one a single second.
    const auto anticipated = [&] {
        if (!speedKnown) return distance;
        // At 200 m and 20 m/s, with a setting of 5 s, this gives 100 m, or 180 m for the last
        // warning.
        return distance -
               speed * (avisos.Numero() == 1 ? 1 : Config->TiempoReal.Avanzar_Avisos_Maniobras.GetValor());
    };
    std::optional<float> reached;
    float ahead = anticipated();
    while (avisos.Numero() && avisos[0].distancia + margin > ahead) {
        // The warning is spent and `told` is set even if the answer below turns out false.
        told = avisos[0].indicador;
        reached = avisos[0].distancia;
        avisos.Elimina(0);
        // The last warning is anticipated less, so the distance has to be worked out again. In the
        // example above it goes from 100 to 180 m, and a last warning at 95 m waits instead of
        // being used up at once.
        if (avisos.Numero() == 1) ahead = anticipated();
    }
    // Without a speed, lateness isn't judged and `distance` stays as it was. With one, a warning
    // at 300 m when 200 m are ahead and others still wait is dropped in silence.
    if (!reached || !speedKnown) return reached.has_value();
    // Late, only the last one is told.
    if (ahead < *reached - margin && (avisos.Numero() || distance < kStillAhead)) return false;
    distance = *reached;
    return true;
}

// The speed of -1 means no margin and no anticipation: a warning at 100 m is due at 99 m, not yet
// at 100 m.
bool TContenedor::Avisar_Proximidad(float distance) {
    bool flag = false;
    return Avisar_Proximidad(distance, flag, -1);
}

// ---- As an element

void TContenedor::Nom__Elemento(DString& text) {
    if (const TFitxCont* logo = F_Busca_Tipo(TipoCont_Logo, false)) text = logo->comentario;
}

TDibIG* TContenedor::GetIcon(int& index, TStringNomFitx& file) {
    TFitxCont* logo = F_Busca_Tipo(TipoCont_Logo, false);
    return logo ? logo->GetIcon(index, file) : nullptr;
}

// Compares addresses, so an equal copy of a file isn't found.
bool TContenedor::Busca_Elemento_GPS(const TElementoGPS& e) const {
    for (const TFitxCont& file : fitxers)
        if (&file == &e) return true;
    return &e == this;
}

void TContenedor::Lista_Todos_Archivos(VectorS<TStringNomFitx>&, VectorS<TStringNomFitx>& attached) {
    for (const TFitxCont& file : fitxers) {
        // For "icons.zip/hut.png" the folder is "icons.zip", so its extension shows that the file
        // lies in an archive.
        const TStringNomFitx folder = file.nombre.npath();
        bool skip = folder.es_extension("zip") || folder.es_extension("vbmp") ||
                    folder.es_extension("tar");  // symbols and voices that came with the program
        for (const TStringNomFitx& listed : attached) skip = skip || listed == file.nombre;
        if (!skip) attached.Anyade(file.nombre);
    }
}

bool TContenedor::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString&) {
    auto* file = dynamic_cast<TFitxCont*>(&child);
    if (!file) return false;
    if (p.copia) {  // the original stays where it is
        p.copied = file = &(*Anyade_Archivo({}, nullptr, TipoCont_Default) = *file);
    } else {
        // A moved file changes owner, so it must have left its former container first. The two
        // links below are those that the constructor sets for a new file.
        fitxers.Anyade(file);
        file->contenedor = this;
        file->SetPadre(padre);
    }
    if (file->IsByTime()) file->accion = ATTACHMENT_None;  // the user hangs it here himself
    TeModifique();
    return true;
}

bool TContenedor::Saca_Hijo(TElementoGPS& child) {
    // Taken out without being deleted: the file now belongs to the caller.
    if (!fitxers.EliminaP_sinDelete(dynamic_cast<TFitxCont*>(&child))) return false;
    TeModifique();
    return true;
}

size_t TContenedor::MemoriaUsada() {
    size_t total = sizeof *this + size_t(avisos.Numero()) * sizeof(TAvisoProximidad) +
                   size_t(nombre_principal.memsize());
    for (TFitxCont& file : fitxers) total += file.MemoriaUsada();
    if (extensiones)
        for (const TExtensionGPXcont& extension : *extensiones) total += extension.MemoriaUsada();
    return total;
}

// The files hold their own link to the owner, which would otherwise still point to the former one.
void TContenedor::SetPadre(TElementoGPS* owner) {
    padre = owner;
    for (TFitxCont& file : fitxers) file.SetPadre(owner);
}
