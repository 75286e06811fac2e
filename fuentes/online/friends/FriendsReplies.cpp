#include "online/friends/FriendsReplies.h"

#include <charconv>
#include <cmath>

#include "online/friends/TCPosClient.h"

namespace {

template <class Number>
bool Parse(std::string_view text, Number& number) {
    while (text.starts_with(' ')) text.remove_prefix(1);
    while (text.ends_with(' ')) text.remove_suffix(1);
    if (text.starts_with('+')) text.remove_prefix(1);
    Number read{};
    const auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), read);
    if (failure != std::errc() || end != text.data() + text.size()) return false;
    number = read;
    return true;
}

// The attributes of one element. `good` tells whether all that was asked for could be read.
class Attributes {
public:
    explicit Attributes(const TItemXML& item) : item_(item) {}

    bool good = true;

    DString Text(const char* name) const { return item_[name]; }
    int Int(const char* name, int missing = 0) {
        good &= ReadNumber(item_, name, missing);
        return missing;
    }
    std::optional<TTempsUTC> Time(const char* name) {
        TTempsUTC time;
        if (!*item_[name]) return {};
        good &= item_.GetValorTempsX(name, time) && time.Es_Valido();
        return time;
    }
    std::optional<double> Seconds(const char* name) {
        const std::optional<TTempsUTC> time = Time(name);
        return time ? std::optional(time->Segs1970()) : std::nullopt;
    }

private:
    const TItemXML& item_;
};

// Each child of that name, until one is unreadable.
template <class Read>
bool ForEach(const TItemXML& list, const char* name, const Read& read) {
    for (int i = 0; i < list.Numero(); i++)
        if (list[i].Nombre == name && !list[i].IsAttribute && !read(list[i])) return false;
    return true;
}

}  // namespace

bool ReadNumber(const TItemXML& item, const char* name, int& number) {
    return !*item[name] || Parse(item[name], number);
}

bool ReadMyData(const TItemXML& item, OwnData& own) {
    Attributes a(item);
    own.name = a.Text("name");
    own.description = a.Text("descr");
    own.socialName = a.Text("facebook");
    own.icon = a.Text("icon");
    own.internationalCode = a.Text("intTel");
    own.id = a.Int("mid");
    own.sharedFiles = a.Int("nFiles");
    own.notices = a.Int("maskNotify", own.notices);
    return a.good;
}

bool ReadFriends(const TItemXML& item, std::vector<FriendRecord>& friends) {
    return ForEach(item, "Friend", [&](const TItemXML& each) {
        Attributes a(each);
        FriendRecord f;
        f.id = a.Int("mid");
        f.telephone = a.Text("tel");
        f.name = a.Text("name");
        f.description = a.Text("descr");
        f.socialName = a.Text("facebook");
        f.icon = a.Text("icon");
        f.hisMode = EFriendMode(a.Int("modeH"));
        f.myMode = EFriendMode(a.Int("modeM"));
        f.myModeEnd = a.Seconds("modeM_timeEnd").value_or(0);
        f.unread = a.Int("nmsg");
        f.sharedFiles = a.Int("nFiles");
        f.notices = a.Int("maskNotify");
        f.distance = a.Int("dist", f.distance);
        if (TPuntoCoord place; LeeCoordcPos(a.Text("pos"), place)) f.position = place;
        f.positionTime = a.Seconds("time");
        f.connectionTime = a.Seconds("timeC");
        f.trackLog = a.Text("tracklog");
        const bool good = a.good && f.id > 0;
        friends.push_back(std::move(f));
        return good;
    });
}

bool ReadMessages(const TItemXML& item, std::vector<MessageRecord>& messages) {
    return ForEach(item, "Message", [&](const TItemXML& each) {
        Attributes a(each);
        MessageRecord m;
        m.id = a.Int("idmsg");
        m.sender = a.Int("from");
        m.receiver = a.Int("to");
        m.status = a.Int("status");
        m.type = a.Int("type");
        m.text = a.Text("text");
        m.time = a.Time("t_serv").value_or(TTempsUTC());
        ForEach(each, "File", [&](const TItemXML& file) {
            Attributes f(file);
            m.attachment = {f.Text("name"), f.Text("url"), f.Int("size"), ""};
            a.good &= f.good;
            return true;
        });
        if (m.id > 0) messages.push_back(std::move(m));
        return a.good;
    });
}

bool LeeCoordcPos(const DString& text, TPuntoCoord& position) {
    constexpr int kWgs84 = 0, kInternalDatum = -1;
    VectorS<DString> words;
    text.Separa_En_Palabras(",", words);
    double lon = 0, lat = 0, altitude = 0;
    if (words.Numero() < 2 || !Parse(words[0].View(), lon) || !Parse(words[1].View(), lat)) return false;
    if (words.Numero() > 2 && !Parse(words[2].View(), altitude)) return false;
    if (!(std::abs(lon) <= 180 && std::abs(lat) <= 90) || !std::isfinite(altitude)) return false;
    TPuntoCoord place;
    place.SetDegrees(lon, lat);
    place.alt = float(altitude);
    place.Convierte_Datum(kWgs84, kInternalDatum);
    position = place;
    return true;
}
