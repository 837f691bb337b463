/**
 * Supplies the wording of a task progress report, from headings and column names to whole
 * sentences about delay. `delays` holds short phrases and `lines` full sentences for the same five
 * states: late, finished late, finished, waiting and undated. Day counts arrive already worked
 * out, and the state is chosen by picking the function, so these functions only turn numbers into
 * words.
 */
export const taskReport = {
  title: 'Tiến độ công việc',
  export: 'Xuất báo cáo',
  table: {
    sheet: 'Theo dõi từng bước',
    heading: 'THEO DÕI TIẾN ĐỘ CÔNG VIỆC',
    columns: {
      code: 'Mã công việc',
      work: 'Nội dung',
      step: 'Bước công việc',
      start: 'Ngày bắt đầu',
      due: 'Hạn chót',
      done: 'Ngày hoàn thành',
      status: 'Trạng thái',
      openDays: 'Số ngày mở',
      delay: 'So với hạn',
      notes: 'Ghi chú',
      key: 'KEY',
    },
  },
  heading: 'BÁO CÁO TIẾN ĐỘ CÔNG VIỆC',
  // Both parts go in unchanged, so the caller must pass text that is valid in a file name.
  fileName: (subject: string, date: string) => `Báo cáo tiến độ - ${subject} - ${date}`,
  workCount: (count: number) => `${count} công việc`,
  overview: {
    sheet: 'Tổng hợp',
    heading: 'TỔNG HỢP TIẾN ĐỘ CÔNG VIỆC',
    columns: {
      number: 'STT',
      work: 'Công việc',
      workspace: 'Không gian',
      status: 'Trạng thái',
      start: 'Ngày bắt đầu',
      due: 'Hạn chót',
      progress: 'Tiến độ',
      steps: 'Việc con',
      delay: 'So với hạn',
      assessment: 'Đánh giá',
    },
  },
  chart: 'Tình trạng các việc con',
  states: { onTime: 'Xong đúng hạn', finishedLate: 'Xong trễ hạn', late: 'Đang trễ hạn', open: 'Còn lại' },
  delays: {
    // Zero and null both count as no whole day late, which leaves the wording for a time that
    // passed today.
    late: (days: number | null) => (days ? `Trễ ${days} ngày` : 'Trễ trong hôm nay'),
    finishedLate: (days: number | null) => `Xong trễ ${days} ngày`,
    // `days` counts how early the work was done: 2 gives "Xong sớm 2 ngày" and 0 gives "Xong đúng
    // hạn".
    finished: (days: number | null) => {
      // Null must be caught first, or work without a day count would be reported as on time.
      if (days === null) return 'Đã xong';
      return days > 0 ? `Xong sớm ${days} ngày` : 'Xong đúng hạn';
    },
    // Here `days` counts the days still left, so 0 means due today.
    waiting: (days: number | null) => (days ? `Còn ${days} ngày` : 'Hạn hôm nay'),
    // Takes no argument, yet can be called with a day count like its neighbours.
    undated: () => 'Chưa đặt hạn',
  },
  lines: {
    late: (days: number | null) => (days ? `Đang trễ hạn ${days} ngày.` : 'Đã quá giờ hạn của hôm nay.'),
    finishedLate: (days: number | null) => `Đã hoàn thành, trễ hạn ${days} ngày.`,
    finished: (days: number | null) => {
      if (days === null) return 'Đã hoàn thành.';
      return days > 0 ? `Đã hoàn thành, sớm hơn hạn ${days} ngày.` : 'Đã hoàn thành đúng hạn.';
    },
    waiting: (days: number | null) => (days ? `Còn ${days} ngày đến hạn.` : 'Đến hạn hôm nay.'),
    undated: () => 'Chưa đặt hạn nên chưa xác định được mức chậm.',
    // Both `progress` and `elapsed` are finished text, units included; only `days` is a number.
    behind: (progress: string, elapsed: string, days: number) =>
      `Chậm so với kế hoạch khoảng ${days} ngày: đã làm ${progress}, thời gian đã qua ${elapsed}.`,
    keepsUp: (progress: string, elapsed: string) =>
      `Kịp tiến độ: đã làm ${progress}, thời gian đã qua ${elapsed}.`,
    notBegun: (days: number) => `Chưa bắt đầu, muộn ${days} ngày so với ngày bắt đầu.`,
    // One entry for the `steps` text of the two functions below; with 0 or null days the title
    // stands alone.
    step: (stepTitle: string, days: number | null) => (days ? `${stepTitle} (${days} ngày)` : stepTitle),
    lateSteps: (count: number, steps: string) => `${count} việc con đang trễ hạn: ${steps}.`,
    finishedLateSteps: (count: number, steps: string) => `${count} việc con xong trễ hạn: ${steps}.`,
    steps: (done: number, total: number) => `Đã xong ${done}/${total} việc con.`,
    // `days` is the net shift from the first due date to the last, positive when later, and is
    // independent of `times`.
    moved: (times: number, firstDue: string, lastDue: string, days: number) => {
      // Stays empty for a net shift of 0, as when a date was moved away and back: two changes, no
      // distance.
      let shift = '';
      if (days > 0) shift = ` (lùi ${days} ngày)`;
      // The sign is turned round because the words already say "earlier": -3 prints as 3 days.
      if (days < 0) shift = ` (sớm hơn ${-days} ngày)`;
      return `Đã đổi hạn ${times} lần, từ ${firstDue} sang ${lastDue}${shift}.`;
    },
    worked: (duration: string, sessions: number) => `Đã làm ${duration} trong ${sessions} phiên tập trung.`,
    notWorked: 'Chưa có phiên tập trung nào được ghi.',
  },
  figures: {
    status: 'Trạng thái',
    progress: 'Tiến độ',
    elapsed: 'Thời gian đã qua',
    delay: 'So với hạn',
    worked: 'Thời gian làm',
  },
  facts: {
    workspace: 'Không gian',
    parent: 'Thuộc công việc',
    priority: 'Ưu tiên',
    created: 'Tạo lúc',
    start: 'Bắt đầu',
    due: 'Hạn',
    done: 'Hoàn thành lúc',
    delay: 'So với hạn',
  },
  noDue: 'Chưa đặt hạn',
  noSteps: 'Công việc này chưa có việc con.',
  noLog: 'Chưa có diễn biến nào được ghi.',
  truncated: 'Chỉ có 2000 mục gần nhất của mỗi loại.',
  focused: 'Làm việc tập trung',
  sections: {
    assessment: 'Đánh giá tiến độ',
    facts: 'Thông tin công việc',
    steps: 'Tiến độ từng việc con',
    notes: 'Ghi chú',
    documents: 'Giấy tờ liên quan',
  },
  columns: {
    fact: 'Mục',
    value: 'Nội dung',
    number: 'STT',
    step: 'Công việc con',
    status: 'Trạng thái',
    start: 'Bắt đầu',
    due: 'Hạn',
    done: 'Hoàn thành lúc',
    delay: 'So với hạn',
    worked: 'Thời gian làm',
    notes: 'Ghi chú',
    hour: 'Giờ',
    change: 'Diễn biến',
    duration: 'Thời lượng',
    document: 'Giấy tờ',
    documentNumber: 'Số',
    documentDate: 'Ngày',
  },
  sheets: { progress: 'Tiến độ', log: 'Diễn biến' },
};
