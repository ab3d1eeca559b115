// old_binary_board.cpp: records of a fixed size, each behind a letter for its kind. Lengths are whole mils.
#include "files/old_binary_board.h"

#include <optional>

#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/net.h"
#include "boarddb/settings.h"
#include "boarddb/templates.h"
#include "boarddb/walks.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/units.h"
#include "files/board_loader.h"
#include "files/legal_codes.h"
#include "files/packed_fields.h"
#include "files/rotations.h"
#include "geometry/stroke_text.h"
#include "platform/files.h"

namespace kdx {
namespace {

// Walks once through the bytes of an old board, from front to back, and builds the board as it
// goes. NextLetter fetches the letter that names the coming record, and the method for that kind
// takes its fixed number of bytes. Components come first, then loose primitives, nets and the
// board's settings. Most records go to loader_ with the net and connection numbers they carry, and
// its Finish runs after the last one. A cut record or a stop by the user makes IsGood false, which
// ends the loops.
class OldBinaryReader {
 public:
  OldBinaryReader(std::string_view bytes, int version) : bytes_(bytes), version_(version) {}

  bool Read() {
    Take(11);  // the first line
    NextLetter();
    while (letter_ == 'c' && IsGood()) ReadOldComponent();
    // The letters stand in the order of the file. A kind out of its turn ends the reading there,
    // and HasSoundEnd then refuses the letter that is left.
    ReadPrimitives("xtfapv");
    while (letter_ == 'n' && IsGood()) ReadOldNet();
    if (letter_ == '?' && IsGood()) ApplyOldBoardRecord(Take(66));
    // Runs after a cut or a stop as well, for the records read so far.
    loader_.Finish();
    if ((isCut_ || !HasSoundEnd()) && !OperationAborted) {
      ShowFileCorruptionMessage();
      CurrentBoard->Saved.Stamp = {};  // the file is not replaced unasked
    }
    // A wrong end without a cut record still answers true: the message has been shown and the
    // board stays loaded.
    return IsGood();
  }

  bool HasBoardRecord = false;

 private:
  bool IsGood() const { return !isCut_ && !OperationAborted; }

  // The board's settings, or the rest of the last block. Any other letter is of a record that was passed over.
  bool HasSoundEnd() const {
    constexpr size_t blockSize = 2560;
    // A zero letter is either a zero byte with more behind it or the end of the file. In the
    // second case the length must be a multiple of the block: 5120 bytes will do, 5000 won't.
    return letter_ == '?' || (letter_ == '\0' && (at_ < bytes_.size() || bytes_.size() % blockSize == 0));
  }

  // After a record that doesn't fit, this and all later calls give an empty view and at_ stands
  // still. Methods read their fields regardless and ask IsGood before they make anything of them.
  std::string_view Take(size_t size) {
    StepProgress();
    isCut_ |= at_ + size > bytes_.size();
    if (isCut_) return {};
    at_ += size;
    return bytes_.substr(at_ - size, size);
  }
  // Becomes zero at the end or after a failure, which no loop over letters accepts.
  void NextLetter() { letter_ = IsGood() && at_ < bytes_.size() ? bytes_[at_++] : '\0'; }

  template <typename T>
  T Begin(T image, std::string_view record) {
    // Of the old status only these two flags are taken over.
    image.Status = static_cast<std::uint16_t>(NumberAt(record, 2) & (SelectedFlag | ErrorMarkFlag));
    // A via has no layer to read.
    if (image.Kind != RecordKind::Via)
      image.Layer = static_cast<std::int16_t>(LegalCode(CodeField::Layer, WordAt(record, 8)));
    return image;
  }
  template <typename T>
  void Take(T* (*construct)(const T&), const T& image, std::string_view record, int connection = 0) {
    loader_.Take(MakeRecordRead(construct, image, IsGood()), {.Net = LongAt(record, 4), .Connection = connection});
  }

  // All of one kind, then all of the next.
  void ReadPrimitives(std::string_view letters) {
    for (char letter : letters)
      while (letter_ == letter && IsGood()) {
        ReadPrimitive(letter);
        NextLetter();
      }
  }

  void ReadPrimitive(char letter) {
    switch (letter) {
      case 'x': return loader_.Take(ReadOldString());
      case 't': return ReadOldTrack();
      case 'f': return ReadOldFill();
      case 'a': return ReadOldArc();
      case 'p': return ReadOldPad();
      // Only 'v' gets here, as the two lists given to ReadPrimitives hold no other letter.
      default: return ReadOldVia();
    }
  }

  void ReadOldPad() {
    const std::string_view record = Take(30);
    Pad pad = Begin(PadTemplate, record);
    pad.X = MilsAt(record, 12);
    pad.Y = MilsAt(record, 14);
    pad.TopSizeX = pad.MidSizeX = pad.BottomSizeX = MilsAt(record, 16);
    pad.TopSizeY = pad.MidSizeY = pad.BottomSizeY = MilsAt(record, 18);
    pad.HoleSize = MilsAt(record, 20);
    pad.TopShape = pad.MidShape = pad.BottomShape =
        static_cast<std::int16_t>(LegalCode(CodeField::TopShape, WordAt(record, 22)));
    pad.PlaneConnection = static_cast<std::uint8_t>(LegalCode(CodeField::PlaneConnection, ByteAt(record, 24)));
    // A length byte and four characters fill the last five of the 30 bytes.
    pad.Name = ShortTextAt(record, 25, 4);
    Take(NewPad, pad, record);
  }

  void ReadOldVia() {
    const std::string_view record = Take(26);
    Via via = Begin(ViaTemplate, record);
    via.X = MilsAt(record, 12);
    via.Y = MilsAt(record, 14);
    via.Diameter = MilsAt(record, 16);
    via.HoleSize = MilsAt(record, 18);
    via.UserPlaced = ByteAt(record, 20) != 0;
    via.DrillPair = static_cast<std::uint8_t>(LegalCode(CodeField::DrillPair, ByteAt(record, 21)));
    Take(NewVia, via, record, LongAt(record, 22));
  }

  void ReadOldArc() {
    const std::string_view record = Take(36);
    Arc arc = Begin(ArcTemplate, record);
    arc.X = MilsAt(record, 12);
    arc.Y = MilsAt(record, 14);
    arc.Radius = MilsAt(record, 16);
    arc.StartAngle = WordAt(record, 18);
    arc.EndAngle = WordAt(record, 20);
    // The eight bytes before the width are passed over.
    arc.Width = MilsAt(record, 30);
    Take(NewArc, arc, record, LongAt(record, 32));
  }

  void ReadOldFill() {
    const std::string_view record = Take(20);
    Fill fill = Begin(FillTemplate, record);
    fill.X1 = MilsAt(record, 12);
    fill.Y1 = MilsAt(record, 14);
    fill.X2 = MilsAt(record, 16);
    fill.Y2 = MilsAt(record, 18);
    Take(NewFill, fill, record);
  }

  void ReadOldTrack() {
    const std::string_view record = Take(27);
    Track track = Begin(TrackTemplate, record);
    track.X1 = MilsAt(record, 12);
    track.Y1 = MilsAt(record, 14);
    track.X2 = MilsAt(record, 16);
    track.Y2 = MilsAt(record, 18);
    track.Width = MilsAt(record, 20);
    track.UserPlaced = ByteAt(record, 26) != 0;
    Take(NewTrack, track, record, LongAt(record, 22));
  }

  // Handed back and not given to the loader, because a component's designator and comment are read
  // here too. ReadPrimitive passes loose strings on itself.
  TextString* ReadOldString() {
    const std::string_view record = Take(64);
    TextString text = Begin(StringTemplate, record);
    text.X = MilsAt(record, 20);
    text.Y = MilsAt(record, 22);
    text.Height = MilsAt(record, 24);
    text.Font = static_cast<std::int16_t>(LegalCode(CodeField::Font, WordAt(record, 26)));
    text.Rotation = WordAt(record, 28);
    text.Mirrored = ByteAt(record, 30) != 0;
    text.Text = ShortTextAt(record, 31, 32);
    // The file has no stroke width, so it follows from the height, in whole mils as all lengths
    // here.
    text.LineWidth = Mil(UnitsToWholeMils(StringStrokeWidth(text.Height)));
    return MakeRecordRead(NewString, text, IsGood());
  }

  void ReadOldComponent() {
    // In version 8 the name takes 13 bytes from offset 20, a length and 12 characters, so the next
    // field is at 33. In the others it takes 11 and that field is at 31.
    const size_t more = version_ == 8 ? 2 : 0;  // a longer pattern name moves all behind it
    const std::string_view record = Take(82 + more);
    Component image = Begin(ComponentTemplate, record);
    image.Pattern = ShortTextAt(record, 20, 10 + more);
    image.ShowDesignator = ByteAt(record, 31 + more) != 0;
    image.ShowComment = ByteAt(record, 32 + more) != 0;
    image.X = MilsAt(record, 33 + more);
    image.Y = MilsAt(record, 35 + more);
    // The byte is set for a locked component, so its sense is turned round.
    image.Unlocked = ByteAt(record, 69 + more) == 0;
    Component* component = MakeRecordRead(NewComponent, image, IsGood());
    if (!component) return;
    component->PlacerCluster = static_cast<std::int16_t>(WordAt(record, 78 + more));
    component->PlacerMark = static_cast<std::uint16_t>(WordAt(record, 80 + more));
    // The designator comes first, then the comment, each behind a letter that is stepped over
    // unchecked.
    for (auto setText : {SetComponentDesignator, SetComponentComment}) {
      NextLetter();
      setText(component, ReadOldString());
    }
    loader_.BeginComponent(component);
    NextLetter();
    // Inside a component the kinds follow in another order than on the board.
    ReadPrimitives("afpxtv");
    loader_.EndComponent();
    NextLetter();  // behind the letter that ends the component
  }

  void ReadOldNet() {
    const std::string_view record = Take(37);
    // A record that was cut makes no net, and its nodes and connections aren't looked for.
    Net* net = IsGood() ? NewNet() : nullptr;
    if (!net) return;
    SetNetName(net, ShortTextAt(record, 10, 20));
    net->TrackWidth = MilsAt(record, 31);
    net->ViaSize = MilsAt(record, 33);
    net->Topology = static_cast<std::uint8_t>(LegalTopology(ByteAt(record, 35)));
    net->Priority = static_cast<std::uint8_t>(LegalPriority(ByteAt(record, 36)));
    loader_.BeginNet(net);
    NextLetter();
    // A net's nodes all come before its connections. Each has two numbers of four bytes, which the
    // loader gets along with it.
    for (; letter_ == 'd' && IsGood(); NextLetter()) {
      const std::string_view node = Take(10);
      if (NetNode* made = IsGood() ? NewNode() : nullptr) loader_.Take(made, LongAt(node, 2), LongAt(node, 6));
    }
    for (; letter_ == 'k' && IsGood(); NextLetter()) {
      const std::string_view from = Take(16);
      Connection* connection = IsGood() ? NewConnection() : nullptr;
      if (!connection) continue;
      connection->OrderKey = static_cast<std::int16_t>(WordAt(from, 10));
      connection->Density = static_cast<std::int16_t>(WordAt(from, 12));
      connection->Flags = static_cast<std::uint8_t>(ByteAt(from, 14));
      connection->RoutedBy = static_cast<std::uint8_t>(ByteAt(from, 15));
      loader_.Take(connection, LongAt(from, 2), LongAt(from, 6));
    }
    // A net has no closing letter: the one that ended the loop above already belongs to the next
    // record, so none is fetched here.
    loader_.EndNet();
  }

  void ApplyOldBoardRecord(std::string_view record) {
    // The caller takes the record in the same expression, so a cut shows only here and must not
    // reach the settings.
    if (!IsGood()) return;
    SetOrigin(MilsAt(record, 0), MilsAt(record, 2));
    SetLocationX(MilsAt(record, 4));
    SetLocationY(MilsAt(record, 6));
    ByteAt(record, 8) ? SetScrollBarsShown() : ClearScrollBarsShown();
    SetSnapGridImperial(ByteAt(record, 9) != 0);
    SetVisibleGrid2Imperial(ByteAt(record, 10) != 0);
    SetVisibleGrid1Imperial(ByteAt(record, 11) != 0);
    size_t at = 12;
    // The grids lie two bytes apart: the second visible one at 12, the first at 14, the component
    // grid at 16 and the snap grid at 18.
    for (auto setGrid : {SetVisibleGrid2, SetVisibleGrid1, SetComponentGrid, SetSnapGrid}) {
      setGrid(MilsAt(record, at));
      at += 2;
    }
    SetCurrentLayer(LegalCode(CodeField::Layer, WordAt(record, 20)));
    KeepReplacedCodes(nullptr);
    // One byte for each layer, with layer 1 at offset 24.
    for (int layer = 1; layer <= displayLayerCount; ++layer) SetLayerVisible(layer, ByteAt(record, 23 + size_t(layer)));
    HasBoardRecord = true;
  }

  std::string_view bytes_;
  const int version_;
  size_t at_ = 0;
  char letter_ = 0;
  bool isCut_ = false;  // the file ended inside a record
  BoardLoader loader_;
};

}  // namespace

bool ReadOldBinaryBoardFile(const std::string& fileName, int version, bool& hasBoardRecord) {
  ForgetReplacedCodes();
  const std::optional<std::string> bytes = ReadWholeFile(fileName);
  if (!bytes) {
    ReportUnreadableFile();
    return false;
  }
  // Take counts a step for each record, and 30 bytes a record is the estimate: a file of 300,000
  // bytes is expected to take 10,000 steps.
  const ProgressPhase phase("Loading " + fileName + " (Binary 1.0)", int(bytes->size() / 30));
  // The reader keeps only a view, so `bytes` must outlive it.
  OldBinaryReader reader(*bytes, version);
  if (!reader.Read()) return false;
  // Set on success only; after a failure the caller's value is unchanged.
  hasBoardRecord = reader.HasBoardRecord;
  // The boxes have to wait until the components have all their primitives.
  ForEachComponent(ComputeComponentBox);
  CheckSettingsBlocks();
  OfferRotationUpdate();
  // Comes last, so that changes made while loading don't leave the board marked as modified.
  ClearBoardModified();
  return true;
}

}  // namespace kdx
