#include "base/TStringNomFitx.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>

#include "base/ExtensionSpellings.h"
#include "base/System.h"

namespace {

constexpr const char* kProgramMacro = "$(VarnoGPSApp)";

struct ProgramFolders {
    DString program, datos, appdata, docs, cache, temp;
    DString packet;  // holds the data folder, and moves with it
};
__attribute__((init_priority(200))) ProgramFolders carpetas;

bool IsSeparator(char c) { return c == '/' || c == '\\'; }

// Where the file part begins
int NameStart(const CDString& n) {
    int i = n.strlen();
    while (i > 0 && !IsSeparator(n[i - 1])) --i;
    return i;
}

// What stands behind the last dot of "To St. Anton" or "Walk 28.12".
bool EndsTitle(std::string_view text) {
    const size_t letters = text.find_last_not_of(' ') + 1;
    return text.find(' ') < letters || (letters > 0 && text.find_first_not_of("0123456789") == text.npos);
}

// Where the extension's dot stands, -1 without extension. A name that begins with its only dot has none.
int DotPosition(const CDString& n) {
    const int ini = NameStart(n);
    for (int i = n.strlen() - 1; i > ini; --i)
        if (n[i] == '.') return EndsTitle(n.View().substr(size_t(i) + 1)) ? -1 : i;
    return -1;
}

DString WithoutEnd(const CDString& dir) {
    const int n = dir.strlen();
    return n > 0 && IsSeparator(dir[n - 1]) ? dir.SubString(0, n - 1) : DString(dir);
}

// The folder, one "/", the name; the bare name without a folder.
DString Join(const char* dir, const char* nombre) {
    DString r(dir ? dir : "");
    if (!nombre) nombre = "";
    if (r.strlen() > 0) {
        if (!IsSeparator(r[r.strlen() - 1])) r << '/';
        while (IsSeparator(*nombre)) ++nombre;
    }
    return r << nombre;
}

DString WithSlashes(const char* t) {
    DString r(t);
    r.Sustituye('\\', '/');
    return r;
}

}  // namespace

void TStringNomFitx::SetFolders(const char* program, const char* datos, const char* appdata, const char* docs,
                                const char* cache, const char* temp) {
    const auto clean = [](const char* t) { return WithoutEnd(DString(t)); };
    carpetas = {clean(program), clean(datos), clean(appdata), clean(docs), clean(cache), clean(temp), {}};
    carpetas.packet = TStringNomFitx(carpetas.datos).npath();
}

DString TStringNomFitx::Ret_Path_Exe() { return carpetas.datos; }
DString TStringNomFitx::Ret_Path_AppData() { return carpetas.appdata; }
DString TStringNomFitx::Ret_Path_AppMain() { return carpetas.packet; }
DString TStringNomFitx::GetCachePath() { return carpetas.cache; }

bool TStringNomFitx::GetMyDocsPath(DString& carpeta, DString& nombre) {
    nombre = "Docs";
    if (carpetas.docs.strlen() > 0)
        carpeta = carpetas.docs;
    else
        Mac_GetPathDocs(carpeta);
    return carpeta.strlen() > 0;
}

bool TStringNomFitx::Equals(const char* n) const {
    const DString otro = WithoutEnd(DString(n));
    const DString este = WithoutEnd(*this);
    return este.strlen() == otro.strlen() && Dstrcmpi(este, otro) == 0;
}

TStringNomFitx& TStringNomFitx::operator<<(char c) {
    const int n = strlen();
    if (c != '/' || n == 0 || !IsSeparator(Character(n - 1))) Texto() << c;
    return *this;
}

TStringNomFitx& TStringNomFitx::operator<<(const char* t) {
    if (t && *t) Texto() = Join(c_str(), t);
    return *this;
}

DString TStringNomFitx::npath() const { return SubString(0, std::max(0, NameStart(*this) - 1)); }
TStringNomFitx TStringNomFitx::Obten_Carpeta() const { return SubString(0, NameStart(*this)); }
DString TStringNomFitx::nom_fitx_ext() const { return SubString(NameStart(*this)); }

int TStringNomFitx::Obten_Num_Carpetas() const {
    int n = 0;
    const int fin = NameStart(*this);
    for (int i = 1; i < fin; ++i) n += IsSeparator(Character(i)) && !IsSeparator(Character(i - 1));
    return n;
}

DString TStringNomFitx::nom_fitx_sinext() const {
    const int punto = DotPosition(*this);
    return SubString(NameStart(*this), punto < 0 ? strlen() : punto);
}

DString TStringNomFitx::extension() const {
    const int punto = DotPosition(*this);
    return punto < 0 ? DString() : SubString(punto + 1);
}

const char* OtherSpelling(const char* extension) {
    constexpr const char* kSpellings[][2] = {{"jpg", "jpeg"}, {"tif", "tiff"}};
    for (const auto& [one, other] : kSpellings) {
        if (!Dstrcmpi(extension, one)) return other;
        if (!Dstrcmpi(extension, other)) return one;
    }
    return nullptr;
}

bool IsSameExtension(const char* one, const char* other) {
    if (!Dstrcmpi(one, other)) return true;
    const char* spelling = OtherSpelling(one);
    return spelling && !Dstrcmpi(spelling, other);
}

bool TStringNomFitx::es_extension(const char* e) const { return IsSameExtension(extension(), e); }

TStringNomFitx TStringNomFitx::MainFile() const {
    const int n = strchr('!');
    return n < 0 ? *this : TStringNomFitx(SubString(0, n));
}

void TStringNomFitx::Separa_Path_Fitx(DString& carpeta, DString& nombre) const {
    const TStringNomFitx self = *this;  // either may be this text
    carpeta = self.npath();
    nombre = self.nom_fitx_ext();
}

bool TStringNomFitx::Separa_Carpeta_Padre_y_Esta(TStringNomFitx& padre, DString& last) const {
    if (strlen() == 0) return false;
    const TStringNomFitx self = WithoutEnd(*this);
    padre = self.Obten_Carpeta();
    last = self.nom_fitx_ext();
    return true;
}

void TStringNomFitx::Cambia_Ext(const char* e) {
    const DString nueva(e);
    Elimina_Ultima_Extension();
    if (nueva.strlen() == 0) return;
    if (nueva[0] != '.') Texto() << '.';
    Texto() << nueva;
}

void TStringNomFitx::Anyade_Ext_sinohay(const char* e) {
    if (DotPosition(*this) < 0) Cambia_Ext(e);
}

void TStringNomFitx::Elimina_Ultima_Extension() {
    const int punto = DotPosition(*this);
    if (punto >= 0) Texto() = SubString(0, punto);
}

void TStringNomFitx::StrcatNom(const char* t) {
    const int punto = DotPosition(*this);
    Inserta(t, punto < 0 ? strlen() : punto);
}

void TStringNomFitx::Set_nom_fitx_ext(const char* n) {
    DString r = Obten_Carpeta();
    Texto() = r << n;
}

void TStringNomFitx::Set_nom_fitx_sinext(const char* n) {
    const int punto = DotPosition(*this);
    DString r = Obten_Carpeta();
    r << n;
    if (punto >= 0) r << SubString(punto);
    Texto() = r;
}

void TStringNomFitx::Set_Path(const char* carpeta) { Texto() = Join(carpeta, nom_fitx_ext()); }
void TStringNomFitx::Set_Path_y_Fitx(const char* carpeta, const char* nombre) {
    Texto() = Join(carpeta, nombre);
}

void TStringNomFitx::Anyade_dir_sinotiene(const char* carpeta) {
    if (NameStart(*this) == 0) Set_Path(carpeta);
}

TStringNomFitx& TStringNomFitx::cd(const char* carpeta, bool keep) {
    const TStringNomFitx pasos = WithSlashes(carpeta);
    const DString nombre = keep ? nom_fitx_ext() : DString();
    DString r = WithSlashes(keep ? Obten_Carpeta().c_str() : c_str());
    if (pasos[0] == '/' || pasos.Path_Absoluto()) r = "";
    if (pasos[0] == '/') r = "/";

    // `r` keeps its final "/"
    if (r.strlen() > 0 && r[r.strlen() - 1] != '/') r << '/';
    VectorS<DString> niveles;
    pasos.Separa_En_Palabras("/", niveles);
    for (int i = 0; i < niveles.Numero(); ++i) {
        const DString& nivel = niveles[i];
        if (nivel == ".") continue;
        const TStringNomFitx here = WithoutEnd(r);
        const bool raiz = r == "/" || (here.strlen() > 0 && here[here.strlen() - 1] == ':');  // "FTP1:/"
        if (nivel != ".." || here.strlen() == 0 || here.nom_fitx_ext() == "..") {
            if (nivel != ".." || !raiz) r << nivel << '/';
        } else if (!raiz) {
            r = here.Obten_Carpeta();
        }
    }
    Texto() = keep ? r << nombre : r.strlen() > 1 ? WithoutEnd(r) : r;
    return *this;
}

void TStringNomFitx::Set_Path_del_Fitx(const TStringNomFitx& otro) {
    if (Path_Absoluto()) return;
    const TStringNomFitx self = *this;
    DString carpeta = otro.Obten_Carpeta();
    Texto() = carpeta << self.nom_fitx_ext();
    cd(self.npath());
}

bool TStringNomFitx::Set_Path_Exe() {
    if (carpetas.datos.strlen() == 0) return false;
    Set_Path(carpetas.datos);
    return true;
}

bool TStringNomFitx::Set_Path_ExeF() {
    if (carpetas.program.strlen() == 0) return false;
    Set_Path(carpetas.program);
    return true;
}

bool TStringNomFitx::Set_Path_ExeD(const char* sub) {
    const DString nombre(sub);
    if (!Set_Path_Exe()) return false;
    cd(nombre);
    return true;
}

void TStringNomFitx::Set_Path_AppData() {
    if (carpetas.appdata.strlen() > 0)
        Set_Path(carpetas.appdata);
    else
        Set_Path_Exe();
}

void TStringNomFitx::Set_Path_Exe_o_AppData() { Set_Path_AppData(); }

void TStringNomFitx::Set_Path_Temp() {
    if (carpetas.temp.strlen() > 0) return Set_Path(carpetas.temp);
    Set_Path_AppData();
    cd("temp");
}

bool TStringNomFitx::SetTempFile() {
    DString random;
    TStringNomFitx nuevo;
    do {
        random.RandomText(10);
        nuevo = random;
        nuevo.Set_Path_Temp();
        if (!nuevo.Path_Absoluto()) return false;
    } while (access(nuevo.c_str(), F_OK) == 0);
    std::error_code failure;
    std::filesystem::create_directories(nuevo.npath().c_str(), failure);
    if (!nuevo.Verifica_Existencia_Carpeta(true)) return false;
    *this = nuevo;
    return true;
}

bool TStringNomFitx::SetTempPath() {
    if (!SetTempFile()) return false;
    Texto() << '/';
    return true;
}

bool TStringNomFitx::Path_Absoluto() const {
    return strlen() > 1 && (Character(0) == '$' || Character(0) == '/' || strchr(':') >= 0);
}

bool TStringNomFitx::Quita_Path_ifposible(const TStringNomFitx& ref) {
    if (!Path_Absoluto() || !ref.Path_Absoluto()) return false;
    const DString carpeta = ref.Obten_Carpeta();
    if (carpeta.strlen() == 0 || strncmp(carpeta) != 0) return false;
    Texto() = SubString(carpeta.strlen());
    return true;
}

bool TStringNomFitx::Resta_Path(const char* carpeta) {
    int n;
    if (!TStringNomFitx(carpeta).Es_Archivo_Hijo(c_str(), n)) return false;
    Texto() = SubString(n + 1);
    return true;
}

bool TStringNomFitx::Es_Archivo_Hijo(const char* nombre, int& len) const {
    if (strlen() == 0 || !nombre) return false;
    const DString carpeta = WithoutEnd(*this);
    const int n = carpeta.strlen();
    if (static_cast<int>(std::strlen(nombre)) <= n || !IsSeparator(nombre[n])) return false;
    if (Dstrcmpi(carpeta, DString(nombre, n)) != 0) return false;
    len = n;
    return true;
}

void TStringNomFitx::Set_Final_Slash() {
    // An empty name stays empty: "/" would be the root of the disc.
    if (strlen() > 0 && !IsSeparator(Character(strlen() - 1))) Texto() << '/';
}

void TStringNomFitx::Arregla_dir_carac() { Sustituye('\\', '/'); }

void TStringNomFitx::Filtra_Path_Special_Chars(int) {
    DString r;
    for (int i = 0; i < strlen(); ++i) {
        const char c = Character(i);
        const bool unidad = c == ':' && IsSeparator(Character(i + 1));  // "C:/", "FTP1:/"
        if (unidad || (static_cast<unsigned char>(c) >= 32 && !std::strchr("*?\"<>|:", c))) r << c;
    }
    Texto() = r;
}

bool TStringNomFitx::TieneHotkeys() const { return strchr('*') >= 0 || strchr('?') >= 0; }

void TStringNomFitx::CodificaNomFitx() {
    if (carpetas.packet.strlen() > 0) Sustituye(carpetas.packet.c_str(), kProgramMacro);
}

void TStringNomFitx::DescodificaNomFitx() {
    if (carpetas.packet.strlen() > 0) Sustituye(kProgramMacro, carpetas.packet.c_str());
}

void TStringNomFitx::Codifica_file_url() {
    const DString nombre = WithSlashes(c_str());
    Texto() = "file:///";
    Texto() << nombre.c_str() + (nombre[0] == '/');
}

void TStringNomFitx::Descodifica_file_url() {
    if (strncmp("file:///") != 0) return;
    const DString nombre = SubString(8);
    const bool fromRoot = nombre[0] != '/' && nombre[1] != ':';  // not "C:/..."
    Texto() = fromRoot ? "/" : "";
    Texto() << nombre;
}

DString TStringNomFitx::Obten_Unidad() const {
    const bool isLoose = strchr('/') < 0 && strchr('\\') < 0;
    return isLoose ? DString(*this) : VolumeOfPath(WithSlashes(c_str()));
}

DString TStringNomFitx::Obten_Unidad_Formateada(bool ftp) const {
    return ftp ? DString(*this) : DString(MountPointOf(Obten_Unidad()));
}

void TStringNomFitx::Set_Path_Volume(const char* volume) {
    const TStringNomFitx raiz = MountPointOf(volume);
    const DString rest = strlen() == 0 || Character(0) == '/' || Path_Absoluto() ? DString() : DString(*this);
    Texto() = raiz;
    if (rest.strlen() == 0) return;
    *this << rest;
    Set_Final_Slash();
}

bool TStringNomFitx::Verifica_Existencia_Carpeta(bool onlyFolder) const {
    const DString carpeta = onlyFolder ? DString(Obten_Carpeta()) : DString(*this);
    struct stat datos;
    return carpeta.strlen() > 0 && stat(carpeta, &datos) == 0 && S_ISDIR(datos.st_mode);
}

void TStringNomFitx::Quita_Solo_Lectura() const {
    struct stat datos;
    if (stat(c_str(), &datos) == 0) chmod(c_str(), (datos.st_mode & 07777) | S_IWUSR);
}

TStringNomFitxDel::~TStringNomFitxDel() {
    if (borrar && strlen() > 0) unlink(c_str());
}

bool MismoPath(const TStringNomFitx& a, const TStringNomFitx& b) {
    return TStringNomFitx(a.npath()) == TStringNomFitx(b.npath());
}
