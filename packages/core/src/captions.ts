/**
 * What office forms call their places, in the order of the alphabet, those with commas last. Behind "…" a form may go on in
 * small letters or with an abbreviation: "Số điện thoại phụ huynh", "Số thẻ BHYT". Words that also begin the last part of a
 * value have none: "Giám đốc", "Cát Tường".
 */
const CAPTIONS = `
account no. | address | amount | anh | anh chị em | áo … | ao nuôi
ao số | ấp | bà | bác sĩ | bác sĩ điều trị | bác sĩ khám | bài thi | bàn
bản | bàn giao … | bàn số | bản vẽ … | bank | bảo dưỡng … | bảo hành | bảo hiểm … | barcode | bằng cấp … | bằng chữ | bằng số
bắt đầu | bậc | bậc lương | bậc thợ | bé | bên … | bến đến | bến đi
bệnh … | bhyt | bị cáo | bị đơn | bị hại … | biển kiểm soát | biên lai … | biện pháp …
biển số | biển số xe | bks | bmi | bố | bộ phận … | bộ phận/phòng ban
bs chỉ định | buổi học … | buồng | buồng giam | bưu cục … | ca … | cách …
cam kết … | cán bộ … | cảng … | cao | căn cứ … | căn cước | căn cước công dân | căn cước công dân số | căn cước số
căn hộ số | cận lâm sàng … | cân nặng | cấp bậc | cấp bậc hàm | cấp bởi | cấp công trình | cấp ngày | cấp tại | cấu hình …
cây giống | cây trồng | cbm | cccd | cccd số | cccd/cmnd | cha | cháu | chẩn đoán … | chất liệu … | chất lượng …
chế độ … | chênh lệch … | chị | chỉ huy … | chi nhánh | chi phí … | chỉ số … | chỉ tiêu … | chiết khấu | chiều …
chỗ ngồi | chỗ ở … | chồng | chủ cơ sở … | chủ đầu tư | chủ đề
chủ hộ | chủ nhà | chủ nhiệm đề tài | chủ phương tiện | chú rể | chủ sở hữu
chủ tài khoản | chủ tàu | chủ thầu | chủ tk | chủ trang trại | chủ trì | chủ xe | chủng loại … | chuyến … | chuyên môn
chuyên ngành | chuyên ngành đào tạo | chuyên viên … | chức danh … | chức vụ … | chứng chỉ … | chứng nhận … | chứng từ … | cmnd
cmnd số | cmnd/cccd | cmnd/cccd số | có | có giá trị đến | có phép | có tk | cod | company | con | còn | con giống | còn lại
còn nợ | còn phải trả | con thứ | cô dâu | cổ phần … | cổ phiếu … | cộng | công suất … | công tơ … | công trình … | công ty
công văn … | công việc … | cốt … | cơ quan | cơ quan công tác | cơ sở … | cpu | cùng thường trú tại | cư trú tại
cửa | cửa hàng | cước … | da liễu | danh hiệu … | date | date of birth | dân số | dân tộc | department | di động | dị ứng
diễn giải … | diện tích … | do | doanh thu … | dòng xe | dt | dung tích … | duyệt | dự án | dự định … | dự kiến … | dư nợ … | đ/c
đã hoàn thành … | đã học … | đã nộp | đã thanh toán | đã thu | đã ứng | đại diện | đại diện bởi | đại diện là …
đại diện theo pháp luật | đại lý | đánh giá … | đạo diễn | đạo đức … | đăng ký … | đặt cọc | đc | đèn … | đề nghị …
đề thi | đề xuất … | đến | đến hết ngày | đến ngày | địa bàn … | địa chỉ … | địa điểm … | điểm | điểm bằng chữ | điểm cộng
điểm đến | điểm đón | điểm số | điểm tb | điểm tham quan | điểm thi | điểm trả | điểm trung bình … | điểm trừ
điện năng … | điện thoại … | điều dưỡng | điều dưỡng trưởng | điều kiện … | điều luật … | điều trị | định khoản | độ … | độ tuổi | đội …
đối tượng … | đồng hồ … | đồng ý | đời xe | đơn giá … | đơn vị … | đợt | đt … | đtdđ | đúng | đường | đường huyết
đường phố | đvt | e-mail | em | email | email cá nhân | employee id | facebook | fax | full name | g.w
gặp … | gender | ghe | ghi bằng chữ | ghi chú … | giá … | giám đốc | giảm giá
giám khảo … | giám sát … | giám thị … | giảng viên … | giáo viên | giáo viên chủ nhiệm | giao xe … | giày … | giấy … | giống …
giờ | giờ bay | giờ đi | giờ ra | giờ vào | giờ về | giới | giới tính | giường | gói … | gói thầu | gốc … | gplx | gplx số
gross weight | gvcn | gvhd | hạn … | hạng | hãng … | hạng mục … | hạnh kiểm | hành lý … | hành vi … | hậu quả … | hậu sản | hẹn trả
hệ điều hành … | hệ số … | hệ thống … | hết hạn | hiện đang … | hiệu lực … | hình phạt … | hình thức … | hktt
họ tên … | họ và tên … | họ, chữ đệm và tên … | họ, chữ đệm, tên … | hóa đơn … | hoàn cảnh … | học kỳ | học lực
học phần | học phí | học sinh | học sinh lớp | học vấn | học vị … | học viên | hotline | hộ chiếu | hộ chiếu số
hộ khẩu … | hộ nghèo | hộ ông/bà | hồ sơ … | hôn nhân | hợp đồng … | huấn luyện viên | huyện | huyện/quận | huyết áp | hướng
hưởng thọ | icd | invoice no. | kcs | kèm theo | kế toán
kế toán trưởng | kể từ ngày | kết cấu … | kết hôn … | kết luận | kết quả … | kết thúc
khách | khách đưa | khách hàng | khách sạn … | khai giảng | khám … | khen thưởng … | kho | khó khăn … | kho nhập
kho xuất | khoa | khoá | khóa | khóa học … | khoa/phòng | khoản … | khoảnh | khóm | khối | khối lượng … | khối phố | khối thi
không phép | khởi hành | khu phố | khung giờ | khuyến mãi | kích thước | kiểm sát viên | kiểm tra … | kiện hàng
kiến nghị … | kính gửi | kinh nghiệm … | kinh phí … | ktv | kỳ | kỳ báo cáo | kỳ hạn … | ký hiệu … | kỷ luật … | kỹ năng …
ký ngày | ký nhận | kỹ thuật viên | kỳ tính thuế | lãi … | lái xe | làng | lãnh đạo … | lao động … | lần thi | lệ phí | lịch … | liên
liều … | lĩnh vực … | loài … | loại … | lô đất số | lô hàng | lô sản xuất | lỗi … | lốp … | lời dặn | lớp | lớp học | luật sư
lúc | lương | lương cơ bản | lương đóng bhxh | lương tháng | lý do … | lý trình
mã … | mác … | mạch | mái … | màn hình … | mạng … | màu | màu sơn
màu xe | máy … | mặt hàng … | mắt phải | mắt trái | mật độ … | mật khẩu … | mẫu số … | mẹ | mệnh giá … | model | món ăn
mô tả … | mối quan hệ … | môn | môn dạy | môn học | môn thi | mở tại | msnv | mssv | mst | mst cá nhân | mục đích … | mục tiêu | mũi …
mức … | n.w | nam, nữ | nam/nữ | name | nạn nhân | nationality | năm | năm học | năm sản xuất | năm sinh | năm sinh cha | năm sinh mẹ | năm tốt nghiệp … | nặng
năng suất … | net weight | nền … | ngạch | ngạch lương | ngành … | ngày …
ngày vào đảng | ngày vào đoàn | ngày/tháng/năm sinh | ngân hàng | ngân hàng thụ hưởng | nghệ danh | nghề nghiệp …
nghề nghiệp hiện nay | nghỉ … | nghiệm thu … | ngoại khoa | ngoại ngữ | nguồn … | nguyên đơn | nguyên giá … | nguyên nhân …
nguyên quán | nguyện vọng … | người … | nhà cung cấp | nhà thầu … | nhà xuất bản | nhãn … | nhân công …
nhân khẩu … | nhân viên | nhận xét … | nhập tại kho | nhiên liệu … | nhiệt độ … | nhịp thở | nhịp tim | nhóm …
nhóm tuổi | niên khóa | nội dung … | nội khoa | nội quy | nợ | nợ tk | nơi … | nước sản xuất | nxb
ổ cứng | ông | ông (bà) | ông, bà | ông/bà | ông/bà là | passport no. | ph | phái
phải thu | phải trả | pháp danh | phân bón … | phân loại … | phần mềm … | phẫu thuật … | phí … | phiên bản … | phiếu … | phone
phòng | phòng ban | phòng số | phòng thi | phòng/ban | phối hợp | phụ cấp … | phụ huynh | phụ huynh học sinh | phụ kiện … | phụ phí
phụ trách | phụ tùng … | phục vụ | phường | phương pháp … | phương thức … | phương tiện … | phường/xã | position
quan hệ … | quản lý … | quantity | quận | quần … | quận/huyện | quận/huyện/thị xã/thành phố | quầy … | quê quán | quốc tịch | quý | quỹ …
quy cách … | quy mô … | quyển | quyển số | quyết định … | ra viện
ram | răng hàm mặt | remarks | rèn luyện | ruộng số | sản lượng … | sản phẩm …
sân … | sbd | sdt | sđt … | sex | sĩ số | siêu âm … | sinh | sinh năm | sinh ngày | sinh ngày, tháng, năm | sinh tại
sinh viên | size | sl … | sổ … | số … | số tuổi | sở thích | sở trường … | spo2 | stk | suất … | sức khỏe … | sự cố … | tác giả … | tại
tài công | tái khám | tại kho | tài khoản | tài khoản số | tài liệu … | tai mũi họng | tại ngân hàng | tài sản … | tải trọng …
tài xế … | tạm trú | tạm ứng … | tang vật … | tàu … | tax code | tăng ca …
tầng … | tel | tên … | tham dự | tháng | tháng năm sinh | tháng tuổi
thành phần … | thành phố | thành tích | thành tiền | thanh toán … | thành viên … | thâm niên … | thẩm phán …
thân nhiệt | thẻ … | theo … | thể loại … | thể tích | thị giác | thị lực | thiết bị … | thiệt hại … | thiết kế … | thiếu | thôn
thông tin … | thợ … | thời điểm … | thời gian … | thời giờ … | thời hạn … | thời lượng … | thủ kho | thu ngân
thu nhập … | thủ quỹ | thủ trưởng đơn vị | thủ tục … | thuế … | thùng … | thuốc … | thuộc diện … | thuyền trưởng | thư ký | thử việc
thừa | thửa … | thức ăn … | thực hiện | thưởng | thương tật | thương tích … | thường trú | thường trú tại | tiền …
tiến độ | tiếp nhận … | tiểu khu … | tiêu thụ … | tín chỉ | tin học | tỉnh | tình trạng … | tỉnh/thành phố | tỉnh/tp | tk | total | tổ
tổ dân phố | tổ phó | tổ trưởng … | tổ/đội | tội danh … | tồn … | tôn giáo | tổng … | tờ bản đồ | tờ bản đồ số | tp | trạng thái
trang trại | trị giá | trích yếu … | triệu chứng | trình độ … | trọng lượng | trọng tài … | trọng tải … | trừ …
trữ lượng … | trường | trưởng ấp | trưởng ban | trường cũ | trưởng đoàn | trưởng khoa | trưởng khóm | trưởng nhóm | trưởng thôn
tuần | tuổi | tuổi cây | tuổi nghề | tuổi thai | tuyến đường | từ | tư cách … | từ ngày | tư vấn … | tường | tỷ giá | tỷ lệ …
tỷ số | unit price | ưu tiên | v/v | vai … | vào lúc | vào viện | vat | vắc xin … | văn thư | vắng | vắng có phép | vắng mặt | vận chuyển
vận đơn … | vật bán | vật chứng … | vật mua | vật nuôi … | vật tư … | về khoản | về việc | vị trí … | viết bằng chữ
visa | vòng ngực | vốn … | vợ | vợ chồng | vụ án … | vụ mùa | vụ việc … | vùng nuôi | web | website | xã | xã/phường
xã/phường/thị trấn | xác nhận … | xe … | xét nghiệm … | xếp hạng | xếp loại … | xóm | xuất tại kho | xuất xứ | xử trí | ý kiến …
yêu cầu … | zalo
chức vụ, đơn vị … | đạo đức, lối sống | đề xuất, kiến nghị | họ tên, địa chỉ … | khó khăn, vướng mắc | ngành, nghề …
ngày, giờ … | ngày, nơi cấp | ngày, tháng, năm … | số, ngày cấp … | tên, địa chỉ …
`;

/** Those that also stand in small letters right behind a name or other words, where "lớp:" may be the end of "Nhóm lớp:". */
const SMALL = `
căn cước số | cấp ngày | cccd | cccd số | chỗ ở hiện nay | chỗ ở hiện tại | chức danh | chức vụ | cmnd số
công tác tại | cư ngụ tại | cư trú tại | dân tộc | đại diện bởi | đăng ký hộ khẩu thường trú | địa chỉ | điện thoại
đt | email | giới tính | hạng gplx | hiện ở tại | hộ khẩu thường trú | hộ khẩu thường trú tại | làm việc tại | mã bệnh
mã số thuế | mst | năm sinh | ngày cấp | ngày cấp cccd | ngày cấp cmnd | ngày sinh | ngày tháng năm sinh
ngày, tháng, năm sinh | nghề nghiệp | ngụ tại | nơi cấp | nơi cấp cccd | nơi cấp cmnd | nơi ở hiện nay
nơi ở hiện tại | nơi sinh | quê ở | quê quán | quốc tịch | sđt | sinh năm | sinh ngày | sinh sống tại | sinh tại
số bhyt | số cccd | số cmnd | số điện thoại | số đt | số gplx | số tài khoản | số thẻ bhyt | sống tại | tại địa chỉ
tại ngân hàng | tạm trú tại | thường trú tại | tôn giáo | trú tại | trụ sở chính tại | trụ sở tại | trụ sở tại địa chỉ
tuổi
`;

const fold = (words: string) => words.toLowerCase().replace(/\s+/g, ' ');
const listed = (captions: string) => captions.trim().split(/\s*[|\n]\s*/);
const OPEN = new Set(
  listed(CAPTIONS).flatMap((caption) => (caption.endsWith(' …') ? caption.slice(0, -2) : [])),
);
const IN_SMALL = new Set(listed(SMALL));
const KNOWN = new Set([...listed(CAPTIONS), ...OPEN, ...IN_SMALL]);

/** Longer ones are sentences. */
const MAX_LENGTH = 60;
/** The words in which an open caption goes on, and its number: "Loại II:". */
const MORE = /^(?:,? (?:\p{Ll}[^\s\d:;,]*|[A-ZĐ]{2,}))*(?: [A-Z\d]{1,3})?$/u;
/** "(nếu có)", or the same in English: "Quốc tịch/Nationality:", "Vị trí (Position):" */
const REMARK = /\s*\([^()]*\)$|\/[A-Za-z .]+$/;

/** "hiện ngụ tại", "đang làm việc tại" */
const STILL = /^(?:hiện )?(?:đang )?/;
/** Behind a sign also ", giữ chức vụ:", ". Hiện ngụ tại:". Elsewhere these words may end a value: "không có", "Lê Thị Hiện". */
const LINKED = /^(?:(?:hiện|đang|đã|có|giữ|kiêm|được|mang|mở|và|cùng|với|nơi) )*/i;

/** Behind these the name goes on, and no open caption begins: "Công ty Thiết bị y tế MST:". */
const ORGANISATION =
  /(?<![\p{L}\p{M}])(?:công ty|tnhh|cp|mtv|htx|xí nghiệp|doanh nghiệp|trung tâm|cửa hàng|đại lý|sở|cục|phòng|ban|hội|trạm|trường|viện)\s+$/iu;

/** Whether words are a caption behind others. One that goes on in small letters counts only where it `canBeOpen`. */
function isCaption(words: string, before: string, canBeOpen: boolean): boolean {
  const bare = words.replace(REMARK, '');
  const links = /[-–.,;]\s*$/.test(before) ? LINKED : STILL;
  const names = [words, bare, words.replace(links, '')].map(fold);
  // "14 giống:", "4.320 kg độ ẩm:"
  const isApart =
    /^\p{Lu}/u.test(words) || /(?:^\s*|[^\p{L}\p{M}\s]\S*\s|\d \p{Ll}{1,2}\s|\s\s)$/u.test(before);
  if (!isApart) return names.some((name) => IN_SMALL.has(name));
  const ends =
    canBeOpen && !ORGANISATION.test(before) ? [...bare.matchAll(/,? /g)].map(({ index }) => index) : [];
  const isOpen = (end: number) => {
    const [head, more] = [bare.slice(0, end), bare.slice(end)];
    // "Tường" of "Lê Văn Tường, SĐT:", "Nguồn" of "Lê Thị Nguồn sinh năm:" and "Xe" of "Bến Xe buýt địa chỉ:" begin none, nor
    // does "sổ quỹ" of "sổ quỹ, người nhận:".
    const isWord = /^(?!(?:Tên|Người|Số|Ngày|Nơi|Mã)$)\p{Lu}\S*$/u.test(head);
    const isValue = (at: number) =>
      bare[at] === ',' ? isWord || /^\p{Ll}/u.test(head) : isWord && IN_SMALL.has(fold(bare.slice(at + 1)));
    const isName = ends.some((at) => at >= end && isValue(at));
    const rest = bare === bare.toUpperCase() ? more.toLowerCase() : more;
    return OPEN.has(fold(head)) && !isName && MORE.test(rest);
  };
  return names.some((name) => KNOWN.has(name)) || ends.some(isOpen);
}

/**
 * Where the longest known caption begins that stands right before `end`, where its colon or its day is. Nothing before `from`
 * belongs to it, and what stands there rather is a value: "Cán bộ hưu trí chức vụ:".
 */
export function captionBefore(text: string, from: number, end: number): number | undefined {
  const first = Math.max(from, end - MAX_LENGTH);
  const words = text.slice(first, end).trimEnd();
  const starts = [...words.matchAll(/(?<![\p{L}\p{M}\p{N}/])\p{L}/gu)].map(({ index }) => index);
  // The first word may be cut.
  if (first > from && starts[0] === 0) starts.shift();
  const find = (canBeAll: boolean) =>
    starts.find((at) => {
      const before = words.slice(0, at);
      return isCaption(words.slice(at), before, canBeAll || before.trim() !== '');
    });
  const start = find(false) ?? find(true);
  return start === undefined ? undefined : first + start;
}
