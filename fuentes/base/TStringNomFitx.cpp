/*
 * Takes file names apart, changes their parts and places them in the program's folders. NameStart
 * and DotPosition find where the name and the extension begin, and the methods for folder, name
 * and extension cut there. SetFolders must run first: until then the folders are empty, and
 * methods such as Set_Path_Exe leave the name as it is. Join puts folder and name together, and cd
 * walks through "." and "..". This is work on text alone; the disc is touched to make the folder
 * for temporary files, to check folders, to change permissions and to delete.
 */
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
    DString program, data, appdata, docs, cache, temp;
    DString packet;  // holds the data folder, and moves with it
};
__attribute__((init_priority(200))) ProgramFolders folders;

bool IsSeparator(char c) { return c == '/' || c == '\\'; }

// Where the file part begins
int NameStart(const CDString& n) {
    int i = n.strlen();
    while (i > 0 && !IsSeparator(n[i - 1])) --i;
    return i;
}

// What stands behind the last dot of "To St. Anton" or "Walk 28.12".
bool EndsTitle(std::string_view text) {
    // Spaces at the end do not count, so "a.jpg " still has an extension. Digits alone are none,
    // but "mp3" is one. Empty text gives false, so the dot of "name." counts as an extension's
    // dot.
    const size_t letters = text.find_last_not_of(' ') + 1;
    return text.find(' ') < letters || (letters > 0 && text.find_first_not_of("0123456789") == text.npos);
}

// Where the extension's dot stands, -1 without extension. A name that begins with its only dot has none.
int DotPosition(const CDString& n) {
    const int start = NameStart(n);
    // Only the last dot is asked: "a.jpg.12" has no extension at all, not "jpg".
    for (int i = n.strlen() - 1; i > start; --i)
        if (n[i] == '.') return EndsTitle(n.View().substr(size_t(i) + 1)) ? -1 : i;
    return -1;
}

// Takes off one separator at most. "/" becomes empty, so callers that care about the root must
// look at the text before.
DString WithoutEnd(const CDString& dir) {
    const int n = dir.strlen();
    return n > 0 && IsSeparator(dir[n - 1]) ? dir.SubString(0, n - 1) : DString(dir);
}

// The folder, one "/", the name; the bare name without a folder.
DString Join(const char* dir, const char* name) {
    // "a/" and "/b" give "a/b". Without a folder the name keeps its leading "/" and so stays
    // absolute.
    DString r(dir ? dir : "");
    if (!name) name = "";
    if (r.strlen() > 0) {
        if (!IsSeparator(r[r.strlen() - 1])) r << '/';
        while (IsSeparator(*name)) ++name;
    }
    return r << name;
}

DString WithSlashes(const char* t) {
    DString r(t);
    r.Sustituye('\\', '/');
    return r;
}

}  // namespace

void TStringNomFitx::SetFolders(const char* program, const char* data, const char* appdata, const char* docs,
                                const char* cache, const char* temp) {
    const auto clean = [](const char* t) { return WithoutEnd(DString(t)); };
    // The values stand in the order of the struct's members. The last one, packet, is filled
    // below, as it is the parent of the cleaned data folder: "/Apps/X" for "/Apps/X/data".
    folders = {clean(program), clean(data), clean(appdata), clean(docs), clean(cache), clean(temp), {}};
    folders.packet = TStringNomFitx(folders.data).npath();
}

DString TStringNomFitx::Ret_Path_Exe() { return folders.data; }
DString TStringNomFitx::Ret_Path_AppData() { return folders.appdata; }
DString TStringNomFitx::Ret_Path_AppMain() { return folders.packet; }
DString TStringNomFitx::GetCachePath() { return folders.cache; }

bool TStringNomFitx::GetMyDocsPath(DString& folder, DString& name) {
    name = "Docs";
    if (folders.docs.strlen() > 0)
        folder = folders.docs;
    else
        Mac_GetPathDocs(folder);
    return folder.strlen() > 0;
}

// One separator at the end makes no difference: "/a/b/" equals "/a/b".
bool TStringNomFitx::Equals(const char* n) const {
    const DString other = WithoutEnd(DString(n));
    const DString own = WithoutEnd(*this);
    return own.strlen() == other.strlen() && Dstrcmpi(own, other) == 0;
}

// Drops a "/" behind a separator, but adds one to an empty name, which makes it the root.
TStringNomFitx& TStringNomFitx::operator<<(char c) {
    const int n = strlen();
    if (c != '/' || n == 0 || !IsSeparator(Character(n - 1))) Texto() << c;
    return *this;
}

// Adds a level and not just text: "a" << "b" gives "a/b". To append plain text, go through
// Texto(). Null and empty text change nothing.
TStringNomFitx& TStringNomFitx::operator<<(const char* t) {
    if (t && *t) Texto() = Join(c_str(), t);
    return *this;
}

// Without the separator at its end, which Obten_Carpeta keeps. For "/a" this is empty, as for a
// bare name, while Obten_Carpeta gives "/".
DString TStringNomFitx::npath() const { return SubString(0, std::max(0, NameStart(*this) - 1)); }
TStringNomFitx TStringNomFitx::Obten_Carpeta() const { return SubString(0, NameStart(*this)); }
DString TStringNomFitx::nom_fitx_ext() const { return SubString(NameStart(*this)); }

int TStringNomFitx::Obten_Num_Carpetas() const {
    int n = 0;
    const int end = NameStart(*this);
    // Starting at 1 leaves out the root, and separators in a row count once: "/a/b/c.txt" and
    // "/a//b/c.txt" both give 2.
    for (int i = 1; i < end; ++i) n += IsSeparator(Character(i)) && !IsSeparator(Character(i - 1));
    return n;
}

DString TStringNomFitx::nom_fitx_sinext() const {
    const int point = DotPosition(*this);
    return SubString(NameStart(*this), point < 0 ? strlen() : point);
}

DString TStringNomFitx::extension() const {
    const int point = DotPosition(*this);
    return point < 0 ? DString() : SubString(point + 1);
}

// Null when there is no second spelling. The result is a literal, so it stays valid.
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
    // Looking up one side is enough, as each pair is found from both of its spellings.
    const char* spelling = OtherSpelling(one);
    return spelling && !Dstrcmpi(spelling, other);
}

bool TStringNomFitx::es_extension(const char* e) const { return IsSameExtension(extension(), e); }

TStringNomFitx TStringNomFitx::MainFile() const {
    // "a.zip!b.txt" gives "a.zip"; a name without "!" comes back whole.
    const int n = strchr('!');
    return n < 0 ? *this : TStringNomFitx(SubString(0, n));
}

void TStringNomFitx::Separa_Path_Fitx(DString& folder, DString& name) const {
    const TStringNomFitx self = *this;  // either may be this text
    folder = self.npath();
    name = self.nom_fitx_ext();
}

bool TStringNomFitx::Separa_Carpeta_Padre_y_Esta(TStringNomFitx& parent, DString& last) const {
    if (strlen() == 0) return false;
    // The end must go first, or "/a/b/" would have an empty last part; so it gives "/a/" and "b".
    // Being a copy, it also allows parent to be this very object.
    const TStringNomFitx self = WithoutEnd(*this);
    parent = self.Obten_Carpeta();
    last = self.nom_fitx_ext();
    return true;
}

void TStringNomFitx::Cambia_Ext(const char* e) {
    // Copied before the name is cut, as e may point into this text. An empty one just removes the
    // extension, and the dot may be given or not. "Walk 28.12" with "gpx" becomes "Walk
    // 28.12.gpx", because "12" is no extension.
    const DString fresh(e);
    Elimina_Ultima_Extension();
    if (fresh.strlen() == 0) return;
    if (fresh[0] != '.') Texto() << '.';
    Texto() << fresh;
}

void TStringNomFitx::Anyade_Ext_sinohay(const char* e) {
    if (DotPosition(*this) < 0) Cambia_Ext(e);
}

void TStringNomFitx::Elimina_Ultima_Extension() {
    const int dot = DotPosition(*this);
    if (dot >= 0) Texto() = SubString(0, dot);
}

// The text goes in front of the extension: "a.jpg" with "_2" becomes "a_2.jpg".
void TStringNomFitx::StrcatNom(const char* t) {
    const int point = DotPosition(*this);
    Inserta(t, point < 0 ? strlen() : point);
}

void TStringNomFitx::Set_nom_fitx_ext(const char* n) {
    DString r = Obten_Carpeta();
    Texto() = r << n;
}

void TStringNomFitx::Set_nom_fitx_sinext(const char* n) {
    // Found before the text changes, since the old extension is put behind the new name:
    // "/d/a.jpg" with "b" becomes "/d/b.jpg".
    const int point = DotPosition(*this);
    DString r = Obten_Carpeta();
    r << n;
    if (point >= 0) r << SubString(point);
    Texto() = r;
}

void TStringNomFitx::Set_Path(const char* folder) { Texto() = Join(folder, nom_fitx_ext()); }
void TStringNomFitx::Set_Path_y_Fitx(const char* folder, const char* name) { Texto() = Join(folder, name); }

void TStringNomFitx::Anyade_dir_sinotiene(const char* folder) {
    if (NameStart(*this) == 0) Set_Path(folder);
}

// With keep, the last part is a file name that stays while its folder changes: "/a/b/c.gpx" with
// "../x" goes through "/a/b/" and "/a/" to "/a/x/c.gpx". Without it, the whole text is the folder
// to start from.
TStringNomFitx& TStringNomFitx::cd(const char* folder, bool keep) {
    const TStringNomFitx steps = WithSlashes(folder);
    const DString name = keep ? nom_fitx_ext() : DString();
    DString r = WithSlashes(keep ? Obten_Carpeta().c_str() : c_str());
    // An absolute path starts afresh. "/" is asked for apart, because Path_Absoluto says no to a
    // single character.
    if (steps[0] == '/' || steps.Path_Absoluto()) r = "";
    if (steps[0] == '/') r = "/";

    // `r` keeps its final "/"
    if (r.strlen() > 0 && r[r.strlen() - 1] != '/') r << '/';
    VectorS<DString> levels;
    steps.Separa_En_Palabras("/", levels);
    for (int i = 0; i < levels.Numero(); ++i) {
        const DString& level = levels[i];
        if (level == ".") continue;
        const TStringNomFitx here = WithoutEnd(r);
        const bool root = r == "/" || (here.strlen() > 0 && here[here.strlen() - 1] == ':');  // "FTP1:/"
        // A ".." stays in the text when a relative path has nothing left to climb, so that "../.."
        // survives. At a root it is dropped.
        if (level != ".." || here.strlen() == 0 || here.nom_fitx_ext() == "..") {
            if (level != ".." || !root) r << level << '/';
        } else if (!root) {
            r = here.Obten_Carpeta();
        }
    }
    // A folder alone loses its final "/", except for the root.
    Texto() = keep ? r << name : r.strlen() > 1 ? WithoutEnd(r) : r;
    return *this;
}

void TStringNomFitx::Set_Path_del_Fitx(const TStringNomFitx& other) {
    if (Path_Absoluto()) return;
    // Kept because the text is replaced before its own folders are walked: "../img/p.jpg" beside
    // "/a/b/t.gpx" becomes "/a/b/p.jpg" and then "/a/img/p.jpg".
    const TStringNomFitx self = *this;
    DString folder = other.Obten_Carpeta();
    Texto() = folder << self.nom_fitx_ext();
    cd(self.npath());
}

bool TStringNomFitx::Set_Path_Exe() {
    if (folders.data.strlen() == 0) return false;
    Set_Path(folders.data);
    return true;
}

bool TStringNomFitx::Set_Path_ExeF() {
    if (folders.program.strlen() == 0) return false;
    Set_Path(folders.program);
    return true;
}

bool TStringNomFitx::Set_Path_ExeD(const char* sub) {
    // Copied first, since sub may point into the text that Set_Path_Exe replaces.
    const DString name(sub);
    if (!Set_Path_Exe()) return false;
    cd(name);
    return true;
}

void TStringNomFitx::Set_Path_AppData() {
    if (folders.appdata.strlen() > 0)
        Set_Path(folders.appdata);
    else
        Set_Path_Exe();
}

void TStringNomFitx::Set_Path_Exe_o_AppData() { Set_Path_AppData(); }

void TStringNomFitx::Set_Path_Temp() {
    // Without a temporary folder of its own, the program uses "temp" below its data.
    if (folders.temp.strlen() > 0) return Set_Path(folders.temp);
    Set_Path_AppData();
    cd("temp");
}

bool TStringNomFitx::SetTempFile() {
    DString random;
    TStringNomFitx fresh;
    do {
        random.RandomText(10);
        fresh = random;
        fresh.Set_Path_Temp();
        // No folder is known, so there is no place to look in. This name changes only on success.
        if (!fresh.Path_Absoluto()) return false;
    } while (access(fresh.c_str(), F_OK) == 0);
    std::error_code failure;
    // The error is not looked at, as the check below decides whether the folder is there. The file
    // itself is not made.
    std::filesystem::create_directories(fresh.npath().c_str(), failure);
    if (!fresh.Verifica_Existencia_Carpeta(true)) return false;
    *this = fresh;
    return true;
}

bool TStringNomFitx::SetTempPath() {
    // Only the name of the new folder is made here; the folder itself does not exist yet.
    if (!SetTempFile()) return false;
    Texto() << '/';
    return true;
}

bool TStringNomFitx::Path_Absoluto() const {
    const std::string_view name = View();
    if (name.size() < 2) return false;
    const size_t colon = name.find(':');  // "C:\\", "FTP1:/", "http://", but not "2021-10-30 12:34.jpg"
    // A name with the program macro counts as absolute, because the macro stands for a whole
    // folder. Of the colons only the first is looked at.
    return name[0] == '/' || name.starts_with("$(") ||
           (colon != name.npos && (colon + 1 == name.size() || IsSeparator(name[colon + 1])));
}

bool TStringNomFitx::Quita_Path_ifposible(const TStringNomFitx& ref) {
    if (!Path_Absoluto() || !ref.Path_Absoluto()) return false;
    const DString folder = ref.Obten_Carpeta();
    // The folder ends in a separator, so "/a/bc/p.jpg" does not pass as lying in "/a/b/". For a
    // ref "/a/b/t.gpx", "/a/b/c/p.jpg" becomes "c/p.jpg".
    if (folder.strlen() == 0 || strncmp(folder) != 0) return false;
    Texto() = SubString(folder.strlen());
    return true;
}

bool TStringNomFitx::Resta_Path(const char* folder) {
    int n;
    if (!TStringNomFitx(folder).Es_Archivo_Hijo(c_str(), n)) return false;
    // n is the folder's length without its separator, which the + 1 skips.
    Texto() = SubString(n + 1);
    return true;
}

bool TStringNomFitx::Es_Archivo_Hijo(const char* name, int& len) const {
    if (strlen() == 0 || !name) return false;
    const DString folder = WithoutEnd(*this);
    const int n = folder.strlen();
    // The length is tested first, so that name[n] lies within the text. The separator there tells
    // "/a/b/c" from "/a/bc" for the folder "/a/b". len is set only when the answer is true.
    if (static_cast<int>(std::strlen(name)) <= n || !IsSeparator(name[n])) return false;
    if (Dstrcmpi(folder, DString(name, n)) != 0) return false;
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
        const bool unit = c == ':' && IsSeparator(Character(i + 1));  // "C:/", "FTP1:/"
        // The cast keeps the bytes of UTF-8 letters, which are negative where char is signed and
        // would fall below 32. "a:b?.gpx" becomes "ab.gpx".
        if (unit || (static_cast<unsigned char>(c) >= 32 && !std::strchr("*?\"<>|:", c))) r << c;
    }
    Texto() = r;
}

bool TStringNomFitx::TieneHotkeys() const { return strchr('*') >= 0 || strchr('?') >= 0; }

// Swaps the packet folder for the macro, so that a stored name still fits after the folder has
// moved; DescodificaNomFitx puts in the place where it is now.
void TStringNomFitx::CodificaNomFitx() {
    if (folders.packet.strlen() > 0) Sustituye(folders.packet.c_str(), kProgramMacro);
}

void TStringNomFitx::DescodificaNomFitx() {
    if (folders.packet.strlen() > 0) Sustituye(kProgramMacro, folders.packet.c_str());
}

void TStringNomFitx::Codifica_file_url() {
    const DString name = WithSlashes(c_str());
    Texto() = "file:///";
    Texto() << name.c_str() + (name[0] == '/');
}

void TStringNomFitx::Descodifica_file_url() {
    if (strncmp("file:///") != 0) return;
    const DString name = SubString(8);
    const bool fromRoot = name[0] != '/' && name[1] != ':';  // not "C:/..."
    Texto() = fromRoot ? "/" : "";
    Texto() << name;
}

DString TStringNomFitx::Obten_Unidad() const {
    // A text without separators is taken as the unit itself and comes back unchanged.
    const bool isLoose = strchr('/') < 0 && strchr('\\') < 0;
    return isLoose ? DString(*this) : VolumeOfPath(WithSlashes(c_str()));
}

DString TStringNomFitx::Obten_Unidad_Formateada(bool ftp) const {
    return ftp ? DString(*this) : DString(MountPointOf(Obten_Unidad()));
}

void TStringNomFitx::Set_Path_Volume(const char* volume) {
    const TStringNomFitx root = MountPointOf(volume);
    // Only a relative name is kept below the volume, and it is treated as a folder, with a "/" at
    // its end. An absolute one gives way to the root alone.
    const DString rest = strlen() == 0 || Character(0) == '/' || Path_Absoluto() ? DString() : DString(*this);
    Texto() = root;
    if (rest.strlen() == 0) return;
    *this << rest;
    Set_Final_Slash();
}

bool TStringNomFitx::Verifica_Existencia_Carpeta(bool onlyFolder) const {
    // With onlyFolder the name is that of a file, and the folder around it is checked; a bare name
    // then gives false. stat follows links, so a link to a folder counts as one.
    const DString folder = onlyFolder ? DString(Obten_Carpeta()) : DString(*this);
    struct stat data;
    return folder.strlen() > 0 && stat(folder, &data) == 0 && S_ISDIR(data.st_mode);
}

void TStringNomFitx::Quita_Solo_Lectura() const {
    struct stat data;
    // The mask takes the file type out of st_mode and leaves the permissions, to which writing by
    // the owner is added.
    if (stat(c_str(), &data) == 0) chmod(c_str(), (data.st_mode & 07777) | S_IWUSR);
}

TStringNomFitxDel::~TStringNomFitxDel() {
    // Whoever wants to keep the file must clear borrar before the object ends.
    if (borrar && strlen() > 0) unlink(c_str());
}

bool MismoPath(const TStringNomFitx& a, const TStringNomFitx& b) {
    // Only the folders are compared; the file names may differ.
    return TStringNomFitx(a.npath()) == TStringNomFitx(b.npath());
}
