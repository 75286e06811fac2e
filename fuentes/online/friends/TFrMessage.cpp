/*
 * Turns one message into a chat bubble and remembers where a click on it opens something.
 * PintaGloboChat leads: PrepareText derives `rich_` and `link_` from the text, Layout places the
 * columns, the texts are measured, and the completed Layout goes to the painting methods. Painting
 * also fills `linkAreas_`, which IsOnLink reads, so its answers belong to the last paint. New text
 * has to come in through SetText, which drops the prepared text and the height key.
 */
#include "online/friends/TFrMessage.h"

#include "canvas/TSkinVarnoGPS.h"
#include "commands/Commands.h"
#include "drawing/IDC.h"
#include "drawing/text/TCursorTTF.h"
#include "drawing/text/TPDAUIEngineFont.h"
#include "elements/richtext/RichTextCodes.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "net/http/HttpTransfer.h"
#include "online/friends/ChatLook.h"
#include "online/friends/TFriendChat.h"
#include "online/friends/TFriends.h"
#include "online/friends/TManagerCita.h"

namespace {

constexpr int kFace = 32;
constexpr int kGap = 4, kTail = 12, kTextMargin = 8;
constexpr int kUnlimited = 1'000'000;
constexpr TRectIG kNowhere(-999, 0, 0, 0);
constexpr TColorIG kPlainBubble(240, 230, 220);

// Only the width limits the text: the box is practically bottomless, and the measuring call leaves
// the height needed in it.
int MeasureHeight(IDC& dc, const TFontIG& font, const DString& text, int width) {
    if (!text.strlen()) return 0;
    TRectIG box(0, 0, width, kUnlimited);
    dc.SetFont(font);
    dc.DrawTextA(text, box, TextFormat::kBreakLines | TextFormat::kOnlyMeasure);
    return box.Alto();
}

// Of the strip with the states of sent messages.
int StatusCell(int status) {
    enum Cell { CELL_Sending, CELL_Taken, CELL_Read, CELL_Failed, CELL_Delivered };
    // Tested before the ranges below, so that the number of a failure can't fall into one of them.
    if (status == MSG_Failed) return CELL_Failed;
    if (status <= MSG_Created) return CELL_Sending;
    if (status <= MSG_Delivered) return CELL_Taken;
    return status < MSG_Read ? CELL_Delivered : CELL_Read;
}

}  // namespace

TFrMessage::TFrMessage(TFriends* friends, int id)
    : TElementoGPS(OBJ_FriendMessage, friends), serverId(id), friends_(friends) {
    linkAreas_.fill(kNowhere);
}

void TFrMessage::Take(MessageRecord record) {
    time = record.time;
    sender = record.sender;
    receiver = record.receiver;
    status = record.status;
    type = record.type;
    // Unchanged text keeps what PrepareText made of it. The type has to be set by now, since
    // Readable depends on it.
    if (!(text == record.text)) SetText(record.text);
    if (!record.attachment) return;
    // The local path is kept from this side while the record replaces the rest. A record without
    // an attachment leaves the present one alone.
    const TStringNomFitx local = attachment.local;
    attachment = std::move(*record.attachment);
    attachment.local = local;
    heightKey_ = 0;
}

void TFrMessage::SetText(const DString& newText) {
    text = newText;
    prepared_ = false;
    heightKey_ = 0;
}

TFriend* TFrMessage::GetFriend() const {
    return friends_ && padre ? friends_->BuscaFriendMID(sender) : nullptr;
}

TDibIG* TFrMessage::GetFriendIcon() const {
    TFriend* const person = GetFriend();
    return person ? person->GetDibCara(false) : nullptr;
}

// What a friend writes is never taken for codes.
void TFrMessage::PrepareText() {
    if (std::exchange(prepared_, true)) return;
    rich_ = link_ = "";
    const DString said = Readable();
    // Three cases. Text that would read as codes goes in behind the marker as plain text, and gets
    // no link. Text with a web address fills both strings. Otherwise `rich_` is needed only where
    // an appointment reads differently from its raw text; left empty, the painters take `text`.
    if (richtext::IsRich(said))
        richtext::AppendText(rich_ = richtext::kMarker, said.View());
    else if (!FlatStringToRTFwithLinks(said, rich_, link_) && !(said == text))
        rich_ = said;
}

DString TFrMessage::Readable() const {
    const DString appointment = type == MSG_Appointment ? TManagerCita::Readable(text) : DString();
    return appointment.strlen() ? appointment : text;
}

bool TFrMessage::GetAtached(DString& address, bool& remote) {
    PrepareText();
    // An attachment's address wins even if it then proves not to be a web address; the link in the
    // text isn't tried. Both outputs are written even when the answer is false.
    remote = attachment.address.strlen() > 0;
    address = remote ? attachment.address : link_;
    if (address.View().starts_with("www.")) address = DString("https://") << address;
    return IsWebAddress(address.View());
}

void TFrMessage::Nom__Elemento(DString& name) {
    name = outgoing ? ".        " : "";
    name << Readable();
    for (const char lineEnd : {'\r', '\n'}) name.Sustituye(lineEnd, ' ');
    if (!IsUnread()) return;
    // An unread outgoing "Hi" that is still only created becomes ".        Hi#*"; once past that
    // state, ".        Hi*".
    if (status <= MSG_Created) name << "#";
    name << "*";
}

int TFrMessage::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    constexpr unsigned kOfPage = 0x40;
    if (flags & kOfPage) return false;
    menu.Anyade_Comanda(CMD_Copy);
    if (attachment.address.strlen()) menu.Anyade_Comanda(CMD_DownloadAttachment);
    return true;
}

// ---- The bubble

// Where everything stands. The face is on the left of what a friend writes, the time on the right; of what
// the user writes, the other way round.
struct TFrMessage::Layout {
    // For a friend's message in an area from 0 to 300, at scale 1 and with a time 60 wide: the
    // face is 32, the margin 35, so the bubble runs from 35 to 240, and from 39 to 236 after the
    // gap. The tail and the text margin leave 59 to 228 for the text. The bottoms are provisional
    // until PintaGloboChat has measured.
    Layout(IDC& dc, const TRectIG& given, ChatLook& chatLook, bool toFriend)
        : area(given), look(chatLook), outgoing(toFriend), scale(dc.GetFontScreenScale()) {
        dc.SetFont(look.smallFont);
        const TSizeIG time = dc.GetTextExtent("0000000000");
        timeWidth = time.cx, timeHeight = time.cy;
        face = int(kFace * scale);
        const int margin = int(float(face) * 1.1f), column = std::max(margin, timeWidth);
        bubble = area;
        bubble.left += outgoing ? column : margin;
        bubble.right -= outgoing ? margin : column;
        bubble.Inflate(-kGap, -kGap);
        text = bubble;
        if (look.HasBubble()) (outgoing ? text.right : text.left) += outgoing ? -kTail : kTail;
        text.Inflate(-kTextMargin, -kGap);
    }

    TRectIG area;
    ChatLook& look;
    const bool outgoing;
    const float scale;
    int timeWidth = 0, timeHeight = 0, face = 0;
    TRectIG bubble, text;
    int textHeight = 0, nameHeight = 0;  // of the attachment's name
};

int TFrMessage::PintaGloboChat(IDC& dc, const TRectIG& area, TFriendChat& chat, bool measureOnly) {
    constexpr int kNarrowest = 10;
    PrepareText();
    if (measureOnly && area.Ancho() < kNarrowest) return 0;
    Layout l(dc, area, chat.InitObjs(), outgoing);
    l.textHeight = MeasureHeight(dc, l.look.textFont, rich_.strlen() ? rich_ : text, l.text.Ancho());
    l.nameHeight = MeasureHeight(dc, l.look.linkFont, attachment.name, l.text.Ancho());
    // The 4 gaps are the 8 pixels above the text and the 8 below it. Text 40 high without an
    // attachment needs 56; two time lines of 12 need 40, so 56 wins unless the area is higher.
    const int height = std::max({area.Alto(), l.nameHeight + 4 * kGap + l.textHeight,
                                 int(float(2 * l.timeHeight) + 4 * kGap * l.scale)});
    if (measureOnly) return height;

    // The bottoms must be final before painting: the face stands on that of the area, while the
    // bubble closes around the text even in a higher area. The bubble comes before the text, which
    // it would cover.
    l.area.bottom = l.area.top + height;
    l.text.bottom = l.text.top + l.nameHeight + l.textHeight;
    l.bubble.bottom = l.text.bottom + kGap;
    PaintFace(dc, l);
    l.look.PaintBubble(dc, l.bubble, outgoing, kPlainBubble);
    linkAreas_.fill(kNowhere);
    PaintText(dc, l);
    if (attachment.name.strlen()) PaintAttachment(dc, l);
    PaintTime(dc, l);
    return height;
}

void TFrMessage::PaintFace(IDC& dc, const Layout& l) const {
    TDibIG* const face = GetFriendIcon();
    if (!face || !face->Height()) return;
    const int width = face->Width(), height = std::abs(face->Height()), larger = std::max(width, height);
    const TPointIG corner(outgoing ? l.area.right - l.face : l.area.left, l.area.bottom - l.face + kGap);
    // The larger side fills the face and the other keeps the proportion: 64 x 48 in a face of 32
    // gives 32 x 24. The height may be negative in the bitmap, hence the absolute value.
    const TRectIG place(corner, TSizeIG{width * l.face / larger, height * l.face / larger});
    const TColorIG ground =
        SkinVarnoGPS.IsDark() ? SkinVarnoGPS[TSkinVarnoGPS::BackgroundWin] : TColoresIG::White;
    dc.SetPen(ground);
    dc.SetBrush(ground);
    dc.Rectangle(place);
    TAdvStetchDIBitsData how;
    how.flags = TAdvStetchDIBitsData::Transparent | TAdvStetchDIBitsData::Orient;
    dc.StretchDIBits_Adv(place, {0, 0, width, height}, *face, &how);
}

void TFrMessage::PaintText(IDC& dc, const Layout& l) {
    constexpr std::string_view kOpening = "\\u;\\color:", kClosing = "\\-u;\\color:";
    const DString& shown = rich_.strlen() ? rich_ : text;
    if (!shown.strlen()) return;
    TRectIG box = l.text;
    box.bottom += kUnlimited;  // it has been measured: nothing is cut
    dc.SetFont(l.look.textFont);
    dc.SetTextColor(TColoresIG::Black);
    int format = TextFormat::kBreakLines | (outgoing ? TextFormat::kRight : 0);
    // The cursor object is shared, so its contents are saved and put back. In between it carries
    // the range of the link into DrawTextA and brings back up to three areas, as a link may break
    // over lines; they must be read before the restore.
    TCursorTTF& marked = TCursorTTF::Get();
    const TCursorTTF before = marked;
    if (link_.strlen()) {
        format |= TextFormat::kTellCursor;
        marked = {};
        // Starts at the colour code, 3 characters after the opening: found at 10, it gives 13.
        marked.start = int(rich_.View().find(kOpening) + kOpening.find('\\', 1));
        marked.end = int(rich_.View().find(kClosing));
    }
    dc.DrawTextA(shown, box, format);
    if (link_.strlen()) linkAreas_ = {marked.first_part, marked.middle_part, marked.last_part};
    marked = before;
}

void TFrMessage::PaintAttachment(IDC& dc, const Layout& l) {
    DString size;
    TFitxUtils::FileSizeToString(attachment.size, size);
    if (attachment.size > 0) size = DString("  ") << size;
    dc.SetFont(l.look.textFont);
    const int sizeWidth = dc.GetTextExtent(size).cx;
    dc.SetFont(l.look.linkFont);
    const int nameWidth = dc.GetTextExtent(attachment.name).cx, width = nameWidth + sizeWidth;
    TRectIG line(l.text.left, l.text.top + l.textHeight, l.text.right, l.text.bottom);
    // Shrinks the line to its contents, so that empty space beside them isn't clickable. With a
    // line from 59 to 228, a name of 70 and a size of 30, it becomes 59 to 159, or 128 to 228 for
    // an outgoing message. A wider name keeps the full line and breaks, and the size is left out.
    if (width < line.Ancho()) outgoing ? line.left = line.right - width : line.right = line.left + width;
    TRectIG name = line;
    dc.SetTextColor(TColoresIG::LtBlue);
    dc.DrawTextA(attachment.name, name, TextFormat::kBreakLines);
    if (attachment.size > 0 && width <= l.text.Ancho()) {
        TRectIG behind(line.left + nameWidth, line.top, line.right + 1, line.bottom);
        dc.SetFont(l.look.textFont);
        dc.SetTextColor(TColoresIG::Black);
        dc.DrawTextA(size, behind, 0);
    }
    linkAreas_[0] = line;
}

void TFrMessage::PaintTime(IDC& dc, const Layout& l) {
    TRectIG column(l.area.right - l.timeWidth, l.text.top, l.area.right, l.text.top + 2 * l.timeHeight);
    if (outgoing) {
        const int icon =
            l.look.PaintStatus(dc, StatusCell(status), l.area.left + l.timeWidth / 2, l.text.top, l.scale);
        // The time moves down by what PaintStatus answers. The column holds two lines, for a date
        // that breaks.
        column = {l.area.left, l.text.top + icon, l.bubble.left, l.text.top + icon + 2 * l.timeHeight};
    }
    // Comes after the status, which shows even without a valid time.
    if (!time.Es_Valido()) return;
    const TTempsLocal local(time);
    DString shown;
    if (local.Es_Hoy())
        local.A_str_Hora(shown, true, true, false, false);
    else
        local.A_str_aaaa_mm_dd_hora(shown, false);
    dc.SetFont(l.look.smallFont);
    dc.SetTextColor(SkinVarnoGPS.IsDark() ? SkinVarnoGPS[TSkinVarnoGPS::TextWin] : TColoresIG::Black);
    dc.DrawTextA(shown, column, TextFormat::kBreakLines | TextFormat::kCenter);
}

bool TFrMessage::IsOnLink(int x, int y) const {
    return std::ranges::any_of(linkAreas_, [&](const TRectIG& r) {
        // The test of the left edge leaves out kNowhere.
        return r.left > 0 && x >= r.left && x < r.right && y >= r.top && y < r.bottom;
    });
}

// ---- The placeholder

TFrMessageLoading::TFrMessageLoading(TFriendChat& chat) : TFrMessage(nullptr, 0) {
    // Without a TFriends there is no sender to look up; the chat itself is the parent.
    padre = &chat;
    SetText(PtrIdiomaDef->Menu[784]);  // "Loading..."
}
